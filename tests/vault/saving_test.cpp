#include "support/hooked_files.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace fs = std::filesystem;

namespace {

/// A vault on a disk that can be full.
class VaultSaving : public VaultTest {
 protected:
  VaultSaving() { restart(); }
  Files& files() override { return disk; }

  /// Nothing more can be written until the folder is gone.
  void fillUntilGone(const fs::path& path) {
    disk.beforeStep = [path](const fs::path&) {
      if (fs::exists(path)) throw std::system_error(ENOSPC, std::generic_category());
    };
  }
  std::string enqueue(const ContentResource& resource) {
    return codeOf([&] { vault->enqueueJob(resource, "manual:2", false, account()); });
  }

  HookedFiles disk;
};

}  // namespace

TEST_F(VaultSaving, ARefusedRequestLeavesNothingBehind) {
  save(judgment("J1"), "text");
  fillUntilGone(root);
  EXPECT_THROW(enqueue(judgment("J1")), std::system_error);
  EXPECT_THROW(vault->addReference("manual:2", judgment("J1"), account()), std::system_error);
  disk.beforeStep = [](const fs::path&) {};
  vault->removeReference("manual:1", judgment("J1"), account());
  EXPECT_FALSE(isSaved(judgment("J1")));
}

TEST_F(VaultSaving, TextThatIsNotUtf8IsRefusedAndBlocksNothing) {
  ContentResource broken = judgment("J1");
  broken.title = "\xff";
  EXPECT_EQ(enqueue(broken), "INVALID_MANIFEST");
  EXPECT_EQ(codeOf([&] { vault->updateGroup({.id = "g", .resource = broken}, account()); }),
            "INVALID_MANIFEST");
  const auto job = vault->enqueueJob(judgment("J2"), "manual:1", false, account());
  vault->updateJob(job.id, {.state = OfflineJob::State::failed, .error = "\xff"}, account());
  EXPECT_EQ(storedIndex().jobs.at(job.id).state, OfflineJob::State::failed);
}

TEST_F(VaultSaving, RemovingWorksOnAFullDisk) {
  const auto saved = save(judgment("J1"), "text");
  fillUntilGone(ownerFolder() / saved.directory);
  vault->removeReference("manual:1", judgment("J1"), account());
  EXPECT_EQ(storedIndex().resources.size(), 0U);
}

TEST_F(VaultSaving, WhatIsGoneFromADiskThatStaysFullIsNotListed) {
  save(judgment("J1"), "text");
  save(judgment("J2"), "text");
  disk.beforeStep = [this](const fs::path& path) {
    if (path != earlierIndexFile()) throw std::system_error(ENOSPC, std::generic_category());
  };
  EXPECT_THROW(vault->removeReference("manual:1", judgment("J1"), account()), std::system_error);
  disk.beforeStep = [](const fs::path&) {};
  for (const bool afterRestart : {false, true}) {
    SCOPED_TRACE(afterRestart);
    if (afterRestart) restart();
    EXPECT_FALSE(isSaved(judgment("J1")));
    EXPECT_EQ(read(judgment("J2")), "text");
  }
}

TEST_F(VaultSaving, QueriesOfLinksStayInMemory) {
  auto manifest = manifestOf(judgment("J1"), "text");
  manifest.assets[0].url = "https://assets.test/1?signature";
  const auto [staging, bytes] = download(manifest, "text");
  vault->finishDownload(staging, bytes);
  EXPECT_EQ(vault->manifest(judgment("J1")).assets[0].url, "https://assets.test/1?signature");
  restart();
  EXPECT_EQ(vault->manifest(judgment("J1")).assets[0].url, "https://assets.test/1");
}

TEST_F(VaultSaving, RepliesGiveWayWhenTheIndexIsFull) {
  OfflineIndex index;
  index.cachedAssets.emplace();
  for (int i = 0; i < 33; ++i) {
    (*index.cachedAssets)[std::to_string(i)] = {.asset = {.filename = std::string(1'000'000, 'x')},
                                                .file = "cache/" + std::to_string(i),
                                                .accessedAt = clock.date() + std::chrono::hours(i)};
  }
  startWith(index);
  ContentResource large = judgment("J1");
  large.title = std::string(1'000'000, 'x');
  EXPECT_EQ(enqueue(large), "success");
  const auto left = *storedIndex().cachedAssets;
  EXPECT_FALSE(left.contains("0"));
  EXPECT_FALSE(left.contains("2")) << "many at a time";
  EXPECT_TRUE(left.contains("32"));
}
