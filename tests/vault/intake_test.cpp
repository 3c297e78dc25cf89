/*
 * Runs captures, cached assets and account removal against a vault folder on disk, over file
 * access that can be hooked. A test passes in a manifest with its text, then judges the error code
 * and what the index and the folders hold afterwards. Where timing matters, startHeld parks a
 * capture inside a file step, the test acts meanwhile, and counting the latch down lets the
 * capture go on. Waiting for a held capture before that would block for good.
 */
#include <atomic>
#include <latch>

#include "support/hooked_files.h"
#include "vault/account_removal.h"
#include "vault/vault_fixture.h"
#include "vault/vault_intake.h"

using namespace velmor;
using namespace velmor::test;

namespace fs = std::filesystem;

namespace {

ContentResource captured(std::string id) { return {.kind = "automationCapture", .id = std::move(id)}; }

class VaultIntakeTest : public VaultTest {
 protected:
  std::string capture(const ContentManifest& manifest, const std::string& text) {
    return codeOf([&] { await(driver.capture(manifest, text)); });
  }
  /// The job as it stands on disk.
  OfflineJob onlyJob() const {
    const auto jobs = storedIndex().jobs;
    EXPECT_EQ(jobs.size(), 1U);
    return jobs.begin()->second;
  }
  // Counts regular files alone, so empty folders left in staging pass. Staging itself has to
  // exist, or the iterator throws.
  bool nothingStaged() const {
    const auto staged = fs::recursive_directory_iterator(ownerFolder() / "staging");
    return std::ranges::none_of(staged, [](const auto& entry) { return entry.is_regular_file(); });
  }
  std::size_t filesInCache() const {
    return static_cast<std::size_t>(std::distance(fs::directory_iterator(ownerFolder() / "cache"), {}));
  }

  /// Starts a capture and waits until it holds still in the middle of its sealing.
  Running<> startHeld(const ContentManifest& manifest, const std::string& text) {
    // Shared with the hook, which stays in disk after this function has returned.
    const auto held = std::make_shared<std::atomic<bool>>(false);
    disk.beforeStep = [this, held](const fs::path& path) {
      // The exchange comes last, so the index or an unsealed file never sets the flag. The first
      // other sealed file sets it and blocks; later ones find it set and pass, which lets a second
      // capture finish while the first one hangs.
      if (path.extension() != ".sealed" || path.filename() == "index.sealed" || held->exchange(true)) return;
      go.wait();
    };
    // Copies, because callers pass temporaries that are gone while the capture still runs.
    auto running = spawn([this, manifest, text]() -> Task<> { co_await driver.capture(manifest, text); });
    runUntil([&] { return held->load(); });
    return running;
  }

  // Once counted down the latch stays open, so one test can hold one capture. The driver takes
  // disk and must be declared after it.
  std::latch go{1};
  HookedFiles disk;
  VaultDriver driver{root, accounts, folder.path(), clock, disk};
};

}  // namespace

TEST_F(VaultIntakeTest, ACaptureIsSavedLikeADownload) {
  const std::string text(3'000'000, 'x');
  EXPECT_EQ(capture(manifestOf(captured("1"), text), text), "success");
  EXPECT_EQ(onlyJob().state, OfflineJob::State::complete);
  EXPECT_EQ(onlyJob().completedAssets, 1);
  EXPECT_EQ(onlyJob().completedBytes, 3'000'000);
  EXPECT_TRUE(read(captured("1")) == text);
  EXPECT_EQ(vault->list().front().references, std::set<std::string>{"manual:scc"});
}

TEST_F(VaultIntakeTest, ACaptureMustBeWhatItsManifestSays) {
  auto manifest = manifestOf(captured("1"), "text");
  // Five bytes arrive for a manifest made from four.
  EXPECT_EQ(capture(manifest, "texts"), "CONTENT_CORRUPTED");
  EXPECT_EQ(onlyJob().state, OfflineJob::State::failed);
  EXPECT_EQ(onlyJob().error, "Local capture could not be saved.");
  // The length fits again, so the digest has to give the mismatch away.
  manifest.assets[0].sha256 = sha256Hex("other");
  EXPECT_EQ(capture(manifest, "text"), "CONTENT_CORRUPTED");
  EXPECT_TRUE(nothingStaged());

  const auto saving = [&](std::map<std::string, fs::path> files) {
    return codeOf([&] { await(driver.intake.saveLocalCapture(manifest, files, account())); });
  };
  const fs::path file = driver.write("text");
  // The ids must match the manifest's exactly: none, one too many and a wrong one are refused. The
  // digest is still that of "other", so the answer also shows that ids are checked before content.
  EXPECT_EQ(saving({}), "INVALID_MANIFEST");
  EXPECT_EQ(saving({{"page-1", file}, {"page-2", file}}), "INVALID_MANIFEST");
  EXPECT_EQ(saving({{"page-2", file}}), "INVALID_MANIFEST");
  manifest.assets[0].sha256 = sha256Hex("text");
  EXPECT_EQ(saving({{"page-1", file}}), "success");
}

TEST_F(VaultIntakeTest, OnlyOneCaptureOfAResourceRunsAtATime) {
  const auto first = startHeld(manifestOf(captured("1"), "first"), "first");
  EXPECT_EQ(capture(manifestOf(captured("1"), "second"), "second"), "DOWNLOAD_CANCELLED");
  // The hook has already caught its one file, so this capture runs through while the first still
  // hangs.
  EXPECT_EQ(capture(manifestOf(captured("2"), "other"), "other"), "success");
  go.count_down();
  runUntil([&] { return first.ended(); });
  EXPECT_EQ(read(captured("1")), "first");
  EXPECT_EQ(capture(manifestOf(captured("1"), "second"), "second"), "success");
}

TEST_F(VaultIntakeTest, ACancelledCaptureLeavesNothingBehind) {
  auto running = startHeld(manifestOf(captured("1"), "text"), "text");
  // Cancelled while the step hangs; after the count down the capture might finish first.
  running.cancel();
  go.count_down();
  EXPECT_THROW(await([](Running<> task) -> Task<> { co_await task.toEnd(); }(running)), Cancelled);
  EXPECT_EQ(onlyJob().state, OfflineJob::State::failed);
  EXPECT_TRUE(nothingStaged());
}

TEST_F(VaultIntakeTest, ASignOutStopsTheSealing) {
  const auto running = startHeld(manifestOf(captured("1"), "text"), "text");
  signOut();
  go.count_down();
  EXPECT_EQ(codeOf([&] { await([](Running<> task) -> Task<> { co_await task; }(running)); }),
            "ACCOUNT_CHANGED");
  signIn("ada");
  EXPECT_TRUE(nothingStaged());
  // A cancel leaves the job failed, a sign-out leaves it to be found interrupted at the next
  // sign-in.
  EXPECT_EQ(vault->status().jobs.front().state, OfflineJob::State::interrupted);
}

TEST_F(VaultIntakeTest, ACachedAssetIsFoundUntilItIsReplaced) {
  const ContentResource reply{.kind = "caseIndex", .id = "url", .revision = "get.v1"};
  const auto cache = [&](const std::string& text, const std::string& source) {
    auto manifest = manifestOf(reply, text, "get.v1");
    manifest.assets[0].id = "response";
    manifest.assets[0].sha256 = sha256Hex(text);
    // The manifest may give its digest in capitals, so the comparison must not depend on the case
    // of hex digits.
    for (char& digit : *manifest.assets[0].sha256) digit = static_cast<char>(std::toupper(digit));
    return codeOf([&] { await(driver.cache(manifest, source)); });
  };
  EXPECT_EQ(vault->cachedResponse(reply), std::nullopt);
  EXPECT_EQ(cache("first", "first"), "success");
  EXPECT_EQ(cache("second", "second"), "success");
  // One byte too many here, then the right length with other content. Neither may displace
  // "second".
  EXPECT_EQ(cache("third", "third!"), "CONTENT_CORRUPTED");
  EXPECT_EQ(cache("third", "THIRD"), "CONTENT_CORRUPTED");

  restart();
  const auto found = vault->cachedResponse(reply).value();
  EXPECT_EQ(filesInCache(), 1U);
  EXPECT_EQ(read(found), "second");
  EXPECT_EQ(found.asset.sizeBytes, 6);
  // The index still names the file, so its absence is reported as damage and not as a plain miss.
  fs::remove(found.file);
  EXPECT_EQ(codeOf([&] { vault->cachedResponse(reply); }), "CONTENT_CORRUPTED");
}

TEST_F(VaultIntakeTest, TheNextCachedAssetMakesUpForASaveThatFailed) {
  const auto cache = [&](const std::string& text) {
    const auto manifest = manifestOf(judgment(text), text);
    await(driver.intake.storeCachedAsset(manifest, manifest.assets[0], driver.write(text), account()));
    await(lastingWork());
  };
  cache("first");
  disk.beforeStep = [](const fs::path& path) {
    // stem() drops the last extension, so this hits names such as "index.sealed.x", whereas the
    // stem of "index.sealed" itself is "index".
    if (path.stem() == "index.sealed") throw std::system_error(std::make_error_code(std::errc::io_error));
  };
  cache("second");
  disk.beforeStep = [](const auto&) {};
  cache("third");
  // The entry for "second" stayed in memory when its save failed, and the save for "third" wrote
  // it along.
  EXPECT_EQ(storedIndex().cachedAssets->size(), 3U);
}

TEST_F(VaultIntakeTest, RemovingAnAccountTakesKeyAndFolderOfThatOwnerOnly) {
  EXPECT_EQ(capture(manifestOf(captured("1"), "text"), "text"), "success");
  const std::string ada = account().directoryName();
  signIn("bob");
  restart();
  vault->open();
  const std::string bob = account().directoryName();
  const auto remove = [&](const std::string& owner) {
    return codeOf([&] { await(removeAccount(driver.vault, accounts, owner)); });
  };
  // An owner is named here by the directory name, not by the owner id.
  EXPECT_EQ(remove("ADA"), "UNAUTHORIZED");

  // A refused key removal must surface as an error, and a later call must still be able to finish
  // the work.
  keys.refusesWriting = true;
  EXPECT_THROW(remove(ada), KeyringUnavailable);
  keys.refusesWriting = false;
  EXPECT_EQ(remove(ada), "success");
  EXPECT_EQ(remove(ada), "success") << "after a crash it is called again";
  EXPECT_FALSE(fs::exists(root / ada));
  EXPECT_TRUE(fs::exists(root / bob / "index.sealed"));
  EXPECT_EQ(keys.items.size(), 1U);
  EXPECT_EQ(remove(bob), "success");
  EXPECT_EQ(codeOf([&] { vault->open(); }), "OFFLINE_LOCKED");
}
