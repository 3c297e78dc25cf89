/*
 * Checks how long downloaded pages stay readable in the transit folder when the vault cannot take
 * them. Each page is fetched through the cache, turned into an address and later read back through
 * it, while the number of files in the folder shows what was kept. Older documents make room for
 * newer ones, but pages of one document, documents being read and documents requested together
 * must survive.
 */
#include <gtest/gtest.h>

#include "content/content_world.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// Documents that are read while the vault has no room.
class PassingDocuments : public testing::Test, protected ContentWorld {
 protected:
  PassingDocuments() { leaveRoomInVault(0); }

  /// Asks for a page of 6 MB.
  Task<std::string> ask(std::string document, std::string page = "1") {
    // The coroutine owns its copies of document and page, since references to a caller's arguments
    // could dangle once it is suspended. The loader copies page for the same reason.
    const auto asset =
        co_await cache.asset({.kind = "judgment", .id = document}, {.id = page}, account(),
                             [this, page]() -> Task<AssetCache::Fetched> {
                               const Bytes text(kPage, 'x');
                               co_return AssetCache::Fetched{TransitFile(transit, "velmor-download-", text),
                                                             {.id = page, .sizeBytes = kPage}};
                             });
    co_return urls.url(asset);
  }
  std::string look(const std::string& document, const std::string& page = "1") {
    return await(ask(document, page));
  }
  /// As the page does before it reads the first of them.
  std::vector<std::string> lookAtAll(const std::string& document) {
    std::vector<std::string> pages;
    for (const auto* page : {"1", "2", "3", "4"}) pages.push_back(look(document, page));
    return pages;
  }
  bool isThere(const std::string& url) {
    return attempt([&] { read(url); });
  }
  bool areThere(const std::vector<std::string>& urls) {
    return std::ranges::all_of(urls, [this](const auto& url) { return isThere(url); });
  }
  // The empty braces become the end iterator, so this counts the direct entries of the folder.
  std::int64_t copies() const { return std::distance(std::filesystem::directory_iterator(transit), {}); }

  static constexpr std::int64_t kPage = 6'000'000;
};

}  // namespace

TEST_F(PassingDocuments, GiveWayToLaterOnes) {
  const auto first = look("A"), second = look("B");
  // Asking for A again makes B the least recently used, so B is the one that C displaces.
  look("A");
  const auto third = look("C");
  EXPECT_EQ(copies(), 2);
  EXPECT_TRUE(isThere(first));
  EXPECT_FALSE(isThere(second));
  EXPECT_TRUE(isThere(third));
}

TEST_F(PassingDocuments, StayWholeUntilTheyAreRead) {
  const auto pages = lookAtAll("A");
  EXPECT_TRUE(areThere(pages));

  // The open stream marks A as being read. B then adds a fifth file to A's four, although separate
  // documents were cut to two in the test above.
  const auto reading = opener.stream(urls.asset(pages.front()));
  look("B");
  EXPECT_EQ(copies(), 5);
  // Closed only after the count, so that the reading is still under way when B arrives.
  g_input_stream_close(reading.get(), nullptr, nullptr);
}

TEST_F(PassingDocuments, StayTogetherWhenTheyAreAskedForTogether) {
  std::vector<Running<std::string>> asked;
  // All four requests are started before the first is awaited, so they overlap.
  for (const auto* document : {"A", "B", "C", "D"}) {
    asked.push_back(spawn([this, document]() -> Task<std::string> { co_return co_await ask(document); }));
  }
  std::vector<std::string> urls;
  for (const auto& each : asked) urls.push_back(await(each));
  EXPECT_TRUE(areThere(urls));
}

TEST_F(PassingDocuments, GoWithTheirAccount) {
  look("A");
  accounts.deactivate();
  // Lets work that is already queued run first, so that a removal started by the deactivation is
  // included in the count.
  runReady();
  EXPECT_EQ(copies(), 0);
}

TEST_F(PassingDocuments, MayLieInTheVaultInPart) {
  // Four pages need 24 MB, so at most three fit in 20 MB and the document has to be split between
  // both places.
  leaveRoomInVault(20'000'000);
  EXPECT_TRUE(areThere(lookAtAll("A")));
}
