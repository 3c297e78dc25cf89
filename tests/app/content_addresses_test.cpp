/*
 * Stores assets in the vault and fetches them by their content address from a real web page,
 * comparing type and digest with what was stored. Each test starts with an open page and an active
 * account, and store() returns the record from which the address is made. The tests then alter the
 * record, the file, the page or the account and watch what a fetch gives.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "app/page_world.h"
#include "vault/vault_intake.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// Stored assets as the page reads them.
class ContentAddresses : public testing::Test {
 protected:
  ContentAddresses() { world.openPage(); }

  // Size and digest are taken from the text itself, so the stored record is true until a test
  // changes it.
  OfflineReadableAsset store(const std::string& text) {
    const auto account = world.accounts.requireAccount();
    const ContentAsset asset{.id = "a",
                             .mimeType = "text/plain",
                             .sizeBytes = static_cast<std::int64_t>(text.size()),
                             .sha256 = sha256Hex(text)};
    VaultIntake intake(world.vault, world.accounts);
    return await(intake.storeCachedAsset({.ownerId = "ada", .resource = {.kind = "judgment", .id = "J"}},
                                         asset, world.folder.write("plain", text), account));
  }
  /// The type and the digest of what the page gets.
  std::string fetch(const std::string& url, const std::string& options = "{}") {
    // The digest is computed inside the page, over the bytes that really arrived. Padding turns
    // byte 7 into "07", as sha256Hex writes it. A rejected fetch comes back as text, so success
    // and failure can both be compared as strings.
    return world.run(
        "try { const answer = await fetch('" + url + "', " + options +
        "); const digest = await crypto.subtle.digest('SHA-256', await answer.arrayBuffer());"
        "return answer.headers.get('Content-Type') + ' ' +"
        "  [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('');"
        "} catch (failure) { return String(failure); }");
  }

  PageWorld world;
  const std::string failure = "TypeError: Load failed";
};

}  // namespace

TEST_F(ContentAddresses, GiveThePageTheExactBytes) {
  // Nothing, a single byte, and enough to need more than one read of ordinary buffer size.
  for (const std::size_t size : {0U, 1U, 3'000'000U}) {
    const std::string text(size, 'x');
    EXPECT_EQ(fetch(world.content.urls.url(store(text))), "text/plain " + sha256Hex(text));
  }
}

TEST_F(ContentAddresses, FailWhenAnythingIsWrong) {
  const std::string text(3'000'000, 'x');
  auto asset = store(text);
  const auto url = world.content.urls.url(asset);
  EXPECT_EQ(fetch(url, "{method: 'POST'}"), failure);

  auto wrong = asset;
  wrong.asset.sha256 = sha256Hex("y");
  EXPECT_EQ(fetch(world.content.urls.url(wrong)), failure);
  wrong = asset;
  // The digest is still right here, so the size alone has to make the fetch fail.
  wrong.asset.sizeBytes += 1;
  EXPECT_EQ(fetch(world.content.urls.url(wrong)), failure);

  // The untouched address still works, so the failures above came from the altered records.
  EXPECT_EQ(fetch(url), "text/plain " + sha256Hex(text));
  // Opening for both reading and writing keeps the content; writing alone would empty the file.
  // Only the last byte changes, so the size still fits and just the digest can tell.
  std::fstream file(asset.file, std::ios::in | std::ios::out | std::ios::binary);
  file.seekp(-1, std::ios::end);
  file.put('?');
  file.close();
  EXPECT_EQ(fetch(url), failure);
}

TEST_F(ContentAddresses, HoldFewFilesOpenHoweverManyAreRead) {
  const auto asset = store(std::string(3'000'000, 'x'));
  // The fetches are not awaited one by one, so all 50 compete at once.
  world.run("window.read = 0; for (let i = 0; i < 50; ++i) fetch('" + world.content.urls.url(asset) +
            "').then((answer) => answer.arrayBuffer()).then(() => ++window.read)");
  std::ptrdiff_t most = 0;
  runUntil([&] {
    const auto isAsset = [&](const auto& descriptor) {
      std::error_code closed;
      // A descriptor may be closed between listing and reading it. The error code then yields an
      // empty path, which matches nothing, instead of an exception.
      return std::filesystem::read_symlink(descriptor, closed) == asset.file;
    };
    most =
        std::max(most, std::ranges::count_if(std::filesystem::directory_iterator("/proc/self/fd"), isAsset));
    return world.run("return String(window.read)") == "50";
  });
  // Without this, a count that never saw the file open would pass the limit below.
  EXPECT_GT(most, 0);
  EXPECT_LE(most, 16);
}

TEST_F(ContentAddresses, CanBeLeftWhereTheyTookThePlaceOfThePage) {
  const auto url = world.content.urls.url(store("The appeal is dismissed."));
  auto* view = WEBKIT_WEB_VIEW(world.page->widget());
  // The address with a fragment follows the plain one, yet a single step back must lead past both
  // to the page.
  for (const auto& place : {url, url + "#page=2"}) {
    webkit_web_view_load_uri(view, place.c_str());
    runUntil([&] { return !webkit_web_view_is_loading(view); });
  }
  EXPECT_FALSE(world.runtime.isReady());
  EXPECT_TRUE(world.page->canNavigate(true));
  world.page->navigate(true);
  runUntil([&] { return world.runtime.isReady(); });
  EXPECT_EQ(world.run("return location.href"), "capacitor://localhost/ask");
}

// The asset is large so that its body is still under way when the account ends. The page sets
// begun once the answer's headers are there, and passing String as the second handler turns the
// rejection into text.
TEST_F(ContentAddresses, EndWithTheAccountAlsoWhileTheyAreRead) {
  const auto url = world.content.urls.url(store(std::string(60'000'000, 'x')));
  world.run("window.read = fetch('" + url +
            "').then((answer) => (window.begun = true, answer.arrayBuffer())).then(() => 'all', String)");
  runUntil([&] { return world.run("return window.begun === true") == "true"; });
  world.accounts.deactivate();
  EXPECT_EQ(world.run("return await window.read"), failure);
  EXPECT_EQ(fetch(url), failure);
}
