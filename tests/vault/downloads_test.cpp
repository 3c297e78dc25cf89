/*
 * Takes download jobs through the vault by hand: enqueue, begin, then finish or stop. Beginning
 * either reserves room and a staging folder or finds that nothing needs to be downloaded. Between
 * these calls the tests change the job, the saved copy or the account, and check what the next
 * call makes of it. Errors are compared by their codes.
 */
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

using State = OfflineJob::State;

namespace {

class VaultDownloads : public VaultTest {
 protected:
  OfflineJob enqueue(const ContentResource& resource, const std::string& reference = "manual:1") {
    return vault->enqueueJob(resource, reference, false, account());
  }
  /// Whether the job's resource has to be downloaded.
  bool begins(const OfflineJob& job, const ContentManifest& manifest) {
    // No staging means that there is nothing to download now: the saved copy will do, or the job
    // passed in is out of date.
    return vault->beginDownload(job, manifest, account()).has_value();
  }
  std::string finish(const OfflineVault::Staging& staging, std::int64_t bytes) {
    return codeOf([&] { vault->finishDownload(staging, bytes); });
  }
  State stateOf(const OfflineJob& job) { return vault->job(job.id, account()).state; }

  static ContentResource matter(const std::string& coverage) {
    return {.kind = "courtMatter", .id = "rera:1", .orderCoverage = coverage};
  }
};

}  // namespace

TEST_F(VaultDownloads, ACurrentCopyIsKeptForOneMore) {
  const auto manifest = manifestOf(judgment("J1"), "text");
  save(judgment("J1"), "text", "", true);
  const auto job = enqueue(judgment("J1"), "manual:2");
  EXPECT_FALSE(begins(job, manifest));
  // The index is then read from disk, so what beginDownload() changed must have been written.
  vault->saveKept(account());
  EXPECT_EQ(storedIndex().jobs[job.id].state, State::complete);
  // The copy was saved without a reference. Keeping it for the job pins it, so it no longer counts
  // as cached.
  EXPECT_EQ(vault->list().front().references, std::set<std::string>{"manual:2"});
  EXPECT_EQ(vault->status().cachedResources, 0);
  EXPECT_TRUE(begins(enqueue(judgment("J1")), manifestOf(judgment("J1"), "new")));
}

TEST_F(VaultDownloads, ACopyThatIsNotWholeIsDownloadedAgain) {
  auto manifest = manifestOf(judgment("J1"), "text");
  save(judgment("J1"), "text");
  // The saved copy has only the first of these two pages, so it does not satisfy the longer
  // manifest.
  auto longer = manifest;
  longer.assets.push_back(longer.assets[0]);
  longer.assets[1].id = "page-2";
  longer.resource.requiredArtifactCounts = {{"page", 2}};
  EXPECT_TRUE(begins(enqueue(judgment("J1")), longer));

  const auto asset = vault->readableAsset(judgment("J1"), "page-1");
  damage(asset.file);
  EXPECT_EQ(codeOf([&] { read(asset); }), "CONTENT_CORRUPTED");
  // Damage within a file of the right length is found only by reading it. Unless it is marked, the
  // same manifest would count as current and the save would download nothing.
  vault->markDamaged(asset);
  save(judgment("J1"), "text");
  EXPECT_EQ(read(judgment("J1")), "text");

  const auto file = vault->readableAsset(judgment("J1"), "page-1").file;
  // The sealed text takes 76 bytes, so a file of 20 is noticed by its size when a download begins,
  // without being opened.
  std::filesystem::resize_file(file, 20);
  EXPECT_TRUE(begins(enqueue(judgment("J1")), manifest));
  std::filesystem::remove(file);
  EXPECT_TRUE(begins(enqueue(judgment("J1")), manifest));
}

TEST_F(VaultDownloads, WhoeverWantsOtherOrdersMeanwhileGetsThem) {
  const auto job = enqueue(matter("latest5"));
  const auto [staging, bytes] = download(manifestOf(matter("latest5"), "text"), "text");
  // This joins the job that is already running and widens what it asks for.
  enqueue(matter("all"), "manual:2");
  // Success here does not mean saved. The result no longer fits the request, so the staging is
  // dropped and the job is queued again.
  EXPECT_EQ(finish(staging, bytes), "success");
  EXPECT_EQ(stateOf(job), State::queued);
  EXPECT_FALSE(isSaved(matter("all")));
  EXPECT_FALSE(std::filesystem::exists(staging.folder));
  // The old copy of the job still asks for five orders and begins nothing. A caller has to fetch
  // the job anew.
  EXPECT_FALSE(begins(job, staging.manifest));
  EXPECT_TRUE(begins(vault->job(job.id, account()), staging.manifest));
}

TEST_F(VaultDownloads, NoneOfASubscriptionTakesOlderOrdersFromACopyThatSomebodySaved) {
  const auto followed = enqueue(matter("latest5"), "subscription:1");
  vault->stopDownload(followed.id, State::failed, "no answer", account());
  save(matter("all"), "all orders");
  const auto again = vault->retryJob(followed.id, account());
  EXPECT_FALSE(begins(again, manifestOf(matter("latest5"), "five orders")));
  // The job takes over the wider coverage and stays queued, so that the next attempt fetches all
  // orders instead of replacing the copy with five.
  EXPECT_EQ(vault->job(again.id, account()).resource.orderCoverage, "all");
  EXPECT_EQ(stateOf(again), State::queued);
}

TEST_F(VaultDownloads, OnlyWhatWasReservedAndIsCompleteIsSaved) {
  const auto manifest = manifestOf(judgment("J1"), "text");
  auto [staging, bytes] = download(manifest, "text");
  EXPECT_EQ(finish(staging, bytes + 1), "CONTENT_CORRUPTED");
  // The failed attempt has used up the reservation, so even the right count cannot finish it.
  EXPECT_EQ(finish(staging, bytes), "DOWNLOAD_CANCELLED") << "the reservation is gone";

  staging = download(manifest, "text").first;
  // The manifest is validated again at the end, so a page added after the reservation does not get
  // in.
  staging.manifest.assets.push_back({.id = "page-2"});
  EXPECT_EQ(finish(staging, bytes), "INVALID_MANIFEST");

  staging = download(manifest, "text").first;
  vault->updateJob(staging.job.id, {.state = State::cancelled}, account());
  EXPECT_EQ(finish(staging, bytes), "DOWNLOAD_CANCELLED");
  EXPECT_EQ(codeOf([&] { begins(staging.job, manifest); }), "DOWNLOAD_CANCELLED");
  EXPECT_EQ(codeOf([&] { begins(enqueue(judgment("J2")), manifest); }), "INVALID_MANIFEST");
  EXPECT_FALSE(isSaved(judgment("J1")));
}

TEST_F(VaultDownloads, AFailureIsNotedUnlessTheJobHasEndedOtherwise) {
  const auto manifest = manifestOf(judgment("J1"), "text");
  const auto stop = [&](const OfflineVault::Staging& staging) {
    // The staging folder goes in each case, but the state changes only if the job has not been
    // cancelled meanwhile.
    vault->stopDownload(staging.job.id, State::interrupted, "no network", account());
    EXPECT_FALSE(std::filesystem::exists(staging.folder));
  };
  const auto first = download(manifest, "text").first;
  stop(first);
  EXPECT_EQ(vault->job(first.job.id, account()).error, "no network");
  const auto second = download(manifest, "text").first;
  vault->updateJob(second.job.id, {.state = State::cancelled}, account());
  stop(second);
  EXPECT_EQ(stateOf(second.job), State::cancelled);
  const auto third = download(manifest, "text").first;
  vault->removeGroup("manual:1", account());
  stop(third);
  EXPECT_EQ(stateOf(third.job), State::cancelled);
}

TEST_F(VaultDownloads, BeginningAgainReleasesItsOwnReservationOnly) {
  const auto begin = [&](const OfflineJob& job) {
    auto manifest = manifestOf(job.resource, "");
    // Two of these exceed the budget of 1,073,741,824 bytes, so a second one fits only if the
    // first was released.
    manifest.assets[0].sizeBytes = 600'000'000;
    return vault->beginDownload(job, manifest, account())->folder;
  };
  const auto job = enqueue(judgment("J1"));
  folder.write(begin(job) / "left-over", "x");
  // Beginning again replaces the job's own reservation and empties its folder.
  EXPECT_TRUE(std::filesystem::is_empty(begin(job)));

  const auto old = account();
  signOut();
  signIn("ada");
  vault->updateJob(job.id, OfflineVault::JobUpdate::startOver(), account());
  begin(job);
  // The earlier sign-in no longer has a say: its late cleanup must not release what the new one
  // reserved, so J2 does not fit yet.
  vault->discardStaging(job.id, old);
  const auto other = enqueue(judgment("J2"));
  EXPECT_EQ(codeOf([&] { begin(other); }), "STORAGE_CAPACITY");
  vault->discardStaging(job.id, account());
  begin(other);
}

TEST_F(VaultDownloads, WhatWasEvictedBeforeItIsOpenedReadsAsNotSaved) {
  save(judgment("J1"), "text");
  const auto asset = vault->readableAsset(judgment("J1"), "page-1");
  // Dropping the last reference removes the copy while the asset is still held. Reading it must
  // then tell that it is not saved, not that a file is missing.
  vault->removeReference("manual:1", judgment("J1"), account());
  EXPECT_EQ(codeOf([&] { read(asset); }), "NOT_SAVED");
}
