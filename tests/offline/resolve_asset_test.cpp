#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "content/content_world.h"
#include "core/record_json.h"
#include "offline/offline_runtime.h"

using namespace velmor;
using namespace velmor::test;

namespace {

const ContentResource kJudgment{.kind = "judgment", .id = "J1"};

class ResolvingAssets : public testing::Test, protected ContentWorld {
 protected:
  ResolvingAssets() {
    transport.answer = [this](const HttpRequest& request) {
      if (request.method == "GET") return ScriptedTransport::Answer{text, 200, "text/plain"};
      auto manifest = manifestOf(kJudgment, text, revision);
      manifest.assets.front().id = assetId;
      manifest.assets.front().url = "https://assets.velmor.test/1";
      return ScriptedTransport::Answer{jsonText(manifest, DateForm::iso)};
    };
  }

  std::string resolve(ContentResource resource = kJudgment) {
    return await(runtime.resolveAsset(std::move(resource), "page-1", account()));
  }
  /// Keeps the document on this device.
  void save() { await(saved.download(manifestOf(kJudgment, text, revision), text, "manual:1")); }
  std::size_t downloads() const {
    return static_cast<std::size_t>(std::ranges::count(transport.requests, "GET", &HttpRequest::method));
  }
  /// Flips one bit near the end of the file behind the address.
  void damage(const std::string& url) const {
    std::fstream file(urls.asset(url).file, std::ios::in | std::ios::out | std::ios::binary);
    file.seekg(-40, std::ios::end);
    const int byte = file.get();
    file.seekp(-40, std::ios::end);
    file.put(static_cast<char>(byte ^ 1));
  }

  std::string assetId = "page-1";
  std::string text = "judgment";
  std::string revision = "r1";
  const NetworkState network;
  OfflineRuntime runtime{{.vault = vault,
                          .accounts = accounts,
                          .http = http,
                          .cache = cache,
                          .urls = urls,
                          .network = network,
                          .clock = clock}};
};

}  // namespace

TEST_F(ResolvingAssets, DownloadsEachOnce) {
  EXPECT_EQ(read(resolve()), "judgment");
  EXPECT_EQ(read(resolve()), "judgment");
  EXPECT_EQ(transport.requests.size(), 2U);
  EXPECT_TRUE(std::filesystem::is_empty(transit));
}

TEST_F(ResolvingAssets, NeedsNoRoomInTheVault) {
  leaveRoomInVault(0);
  const auto first = resolve(), second = resolve();
  for (const auto& url : {first, first, second}) EXPECT_EQ(read(url), "judgment");
  EXPECT_EQ(downloads(), 1U);
  damage(first);
  EXPECT_THROW(read(second), OfflineError);
  EXPECT_EQ(read(resolve()), "judgment");
  EXPECT_EQ(downloads(), 2U);
}

TEST_F(ResolvingAssets, SharesOneDownloadAmongAllWhoWait) {
  resolve();  // From now on the manifest is there.
  revision = "r2";
  text = "a new judgment";
  clock.turn(std::chrono::minutes(1));
  std::vector<Running<std::string>> calls;
  for (int i = 0; i < 3; ++i) {
    calls.push_back(spawn([this]() -> Task<std::string> {
      co_return co_await runtime.resolveAsset(kJudgment, "page-1", account());
    }));
  }
  for (const auto& call : calls) EXPECT_EQ(read(await(call)), text);
  EXPECT_EQ(downloads(), 2U);
}

namespace {

/// A document of many pages, and the file that one can save of it.
class ReadingALongDocument : public ResolvingAssets {
 protected:
  ReadingALongDocument() {
    transport.answer = [this](const HttpRequest& request) -> ScriptedTransport::Answer {
      const auto link = "https://assets.velmor.test/" + std::to_string(links);
      if (request.method == "GET") return {text, request.url == link ? 200 : 403, "text/plain"};
      auto manifest = manifestOf(kJudgment, text, revision);
      manifest.resource.requiredArtifactCounts = {{"page", kPages}, {"original", 1}};
      manifest.assets.front().url = link;
      manifest.assets.resize(kPages + 1, manifest.assets.front());
      for (std::size_t page = 0; page < kPages; ++page) manifest.assets[page].id = std::to_string(page);
      manifest.assets.back().role = "original";
      return {jsonText(manifest, DateForm::iso)};
    };
    await(runtime.fetchManifest(kJudgment, account()));
    transport.gate = gate;
    for (std::size_t page = 0; page < kPages; ++page) pages.push_back(ask(std::to_string(page)));
    runUntil([&] { return downloads() == kAtOnce; });
  }

  Running<std::string> ask(std::string id) {
    return spawn([this, id]() -> Task<std::string> {
      co_return co_await runtime.resolveAsset(kJudgment, id, account());
    });
  }
  /// Since the first pages were asked for their links have ended.
  void comeLate(Clock::Duration late) {
    ++links;
    clock.turn(late);
    gate.resolve();
  }
  std::size_t manifests() const { return transport.requests.size() - downloads(); }

  static constexpr std::size_t kPages = 40, kAtOnce = 8;
  int links = 1;
  const Completion<> gate;  // Until then no page comes.
  std::vector<Running<std::string>> pages;
};

}  // namespace

TEST_F(ReadingALongDocument, FetchesAFewPagesAtATimeAndTheFileToSaveBesideThem) {
  await(Clock::system().sleep(std::chrono::milliseconds(100)));
  EXPECT_EQ(downloads(), kAtOnce);
  const auto file = ask("page-1");
  runUntil([&] { return downloads() == kAtOnce + 1; });
  gate.resolve();
  for (const auto& page : pages) EXPECT_EQ(read(await(page)), text);
  EXPECT_EQ(read(await(file)), text);
}

TEST_F(ReadingALongDocument, RenewsItsLinksOnceForAll) {
  comeLate(std::chrono::seconds(20));
  for (const auto& page : pages) EXPECT_EQ(read(await(page)), text);
  EXPECT_EQ(manifests(), 2U);
  EXPECT_EQ(downloads(), kPages + kAtOnce) << "Only the first few tried the old links.";
}

TEST_F(ReadingALongDocument, SaysThatItHasChangedMeanwhile) {
  revision = "r2";
  comeLate(std::chrono::minutes(10));
  std::set<std::string> said;
  for (const auto& page : pages) {
    said.insert(failureOf([](auto asked) -> Task<std::string> { co_return co_await asked; }(page)));
  }
  EXPECT_EQ(said, std::set<std::string>{
                      "The content manifest is incomplete: The content changed. Refresh this view."});
  EXPECT_EQ(manifests(), 2U);
}

TEST_F(ResolvingAssets, LeavesBodiesOutOfMemoryThatCameWithTheManifest) {
  transport.answer = [](const HttpRequest&) {
    auto manifest = manifestOf(kJudgment, "judgment");
    manifest.assets.front().url.reset();
    manifest.assets.front().inlineBase64 = base64(bytesOf("judgment"));
    return ScriptedTransport::Answer{jsonText(manifest, DateForm::iso)};
  };
  const auto url = resolve();
  EXPECT_EQ(read(url), "judgment");
  EXPECT_EQ(urls.asset(url).asset.inlineBase64, "");
}

TEST_F(ResolvingAssets, FindsWhatAnEarlierManifestLeftOut) {
  resolve();
  assetId = "page-2";  // As when a page that showed the latest orders of a matter asks for an older one.
  EXPECT_EQ(read(await(runtime.resolveAsset(kJudgment, assetId, account()))), "judgment");
}

TEST_F(ResolvingAssets, TakesTheSavedCopyOfTheSameRevision) {
  save();
  EXPECT_EQ(read(resolve()), "judgment");
  EXPECT_EQ(read(await(runtime.resolveSavedAsset(kJudgment, "page-1", account()))), "judgment");
  EXPECT_EQ(downloads(), 0U);
  revision = "r2";
  clock.turn(std::chrono::minutes(1));
  resolve();
  EXPECT_EQ(downloads(), 1U);
}

TEST_F(ResolvingAssets, PassesOverCopiesThatAreDamagedOrGone) {
  save();
  for (std::size_t i = 0; i < 2; ++i) {
    const auto url = resolve();
    EXPECT_EQ(downloads(), i);
    damage(url);
    EXPECT_THROW(read(url), OfflineError);
  }
  std::filesystem::remove(urls.asset(resolve()).file);
  EXPECT_EQ(read(resolve()), "judgment");
  EXPECT_EQ(downloads(), 3U);
  // Without the network nothing else is there.
  EXPECT_THROW(await(runtime.resolveSavedAsset(kJudgment, "page-1", account())), OfflineError);
}

TEST_F(ResolvingAssets, PrefersAnotherCopyToOneThatTheDiskDoesNotGive) {
  save();
  const auto url = resolve();
  const auto file = urls.asset(url).file, elsewhere = folder.path() / "elsewhere";
  std::filesystem::rename(file, elsewhere);
  std::filesystem::create_symlink("/proc/self/mem", file);  // Its beginning can't be read.
  EXPECT_THROW(read(url), std::system_error);
  std::filesystem::rename(elsewhere, file);

  EXPECT_EQ(read(resolve()), "judgment");
  EXPECT_EQ(downloads(), 1U);
  // Without the network there is only this one, and the disk may just have been away.
  const auto resolveSaved = [&] { return await(runtime.resolveSavedAsset(kJudgment, "page-1", account())); };
  EXPECT_EQ(urls.asset(resolveSaved()).file, file);
  EXPECT_EQ(read(resolveSaved()), "judgment");
  save();
  EXPECT_NE(urls.asset(resolveSaved()).file, file);
}

TEST_F(ResolvingAssets, TellsThePageWhatIsNoLongerThere) {
  auto old = kJudgment;
  old.revision = "r0";
  EXPECT_EQ(failureOf(runtime.resolveAsset(old, "page-1", account())),
            "The content manifest is incomplete: The content changed. Refresh this view.");
  EXPECT_EQ(failureOf(runtime.resolveAsset(kJudgment, "page-2", account())), OfflineError::notFound().text());
  EXPECT_EQ(failureOf(runtime.resolveSavedAsset(kJudgment, "page-1", account())),
            OfflineError::notFound().text());
}
