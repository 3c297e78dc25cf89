#include "offline/offline_journey.h"
#include "vault/vault_driver.h"

using namespace velmor;
using namespace velmor::test;

using State = OfflineJob::State;
using Sync = OfflineRuntime::Sync;

namespace {

class SavedSubscriptions : public OfflineJourney {
 protected:
  void follow(const std::string& id, bool followed = true) const {
    sandbox.ask("POST", "/subscriptions", {{"document", id}, {"followed", followed}});
  }
  void synchronize(Sync when = Sync::now) {
    await(offline.synchronizeSubscriptions(when));
    settle();
  }
  auto unfinished() {
    return std::ranges::count_if(status().jobs, [](const OfflineJob& job) {
      return job.state != State::complete && job.state != State::cancelled;
    });
  }
  /// Leaves so many bytes of the budget to others.
  void fillUpTo(std::int64_t room) {
    await(vault.run([&, account = account()](OfflineVault& opened) {
      auto manifest = manifestOf({.kind = "judgment", .id = "ballast"}, "");
      manifest.ownerId = account.ownerId;
      manifest.assets[0].sizeBytes = kGigabyte - room;
      const auto job = opened.enqueueJob(manifest.resource, "manual", false, account);
      opened.beginDownload(job, manifest, account);
    }));
  }

  const ContentResource matter{.kind = "courtMatter", .id = "court_case:112-2026"};
};

}  // namespace

TEST_F(SavedSubscriptions, FollowWhatTheUserChooses) {
  follow(matter.id);
  follow("lease");
  synchronize();
  EXPECT_THROW(read(matter, matter.id + "-order-1"), OfflineError) << "only the latest orders";
  read(matter, matter.id + "-order-7");

  follow("appeal");
  synchronize(Sync::ifDue);
  EXPECT_EQ(status().pinnedResources, 2) << "within the minute";
  await(offline.setAutomatic(false, document("appeal"), account()));
  synchronize();
  EXPECT_EQ(status().pinnedResources, 2);
  await(offline.setAutomatic(true, document("appeal"), account()));
  settle();
  EXPECT_EQ(status().pinnedResources, 3);
}

TEST_F(SavedSubscriptions, EndOnlyTheDownloadsThatNobodyElseWants) {
  fail("*/content-manifests", {{"held", true}});
  for (const auto* id : {"lease", "appeal"}) follow(id);
  await(offline.synchronizeSubscriptions(Sync::now));
  await(offline.save(document("appeal"), "manual", false, account()));
  for (const auto* id : {"lease", "appeal"}) follow(id, false);
  await(offline.synchronizeSubscriptions(Sync::now));
  sandbox.ask("DELETE", "/failures");
  settle();
  read(document("appeal"), "appeal-pdf");
  EXPECT_THROW(read(document("lease"), "lease-pdf"), OfflineError);
}

TEST_F(SavedSubscriptions, DoNotPileUpWhileTheServiceIsAway) {
  fail("*/content-manifests", {{"drop", true}});
  follow("lease");
  synchronize();
  synchronize();
  EXPECT_EQ(unfinished(), 1);
  await(offline.setAutomatic(false, document("lease"), account()));
  sandbox.ask("DELETE", "/failures");
  await(offline.initialize());
  settle();
  EXPECT_EQ(status().pinnedResources, 0);
}

TEST_F(SavedSubscriptions, KeepNoCopyForWhoFollowsNoMore) {
  save(document("lease"));
  fail("*/content-manifests", {{"status", 500}});
  follow("lease");
  synchronize();
  EXPECT_EQ(unfinished(), 1);
  follow("lease", false);
  synchronize();
  await(vault.run([&, account = account()](OfflineVault& opened) {
    opened.removeReference("manual", document("lease"), account);
  }));
  EXPECT_EQ(status().pinnedResources, 0);
}

TEST_F(SavedSubscriptions, WaitForRoom) {
  auto reply = manifestOf({.kind = "reply", .id = "1"}, "cached");
  reply.ownerId = account().ownerId;
  const auto file = folder.path() / "reply";
  folder.write(file, "cached");
  await(VaultIntake(vault, *accounts).storeCachedAsset(reply, reply.assets[0], file, account()));
  fillUpTo(100'000);
  for (const char number : {'1', '2', '3', '4'}) follow(std::string("exhibit-50-") + number);

  const auto isWaiting = [&] {
    const auto jobs = status().jobs;
    return std::ranges::count(jobs, State::paused, &OfflineJob::state);
  };
  for (int i = 0; i < 10; ++i) {
    await(offline.synchronizeSubscriptions(Sync::now));
    runUntil([&] { return isWaiting() == 4; });
    EXPECT_EQ(unfinished(), 5) << "four that wait, and the ballast";
  }
  EXPECT_TRUE(
      await(vault.run([&](OfflineVault& opened) { return opened.cachedAsset(reply, reply.assets[0]); })));

  await(vault.run([&](OfflineVault& opened) { opened.setBudget(2, account()); }));
  runUntil([&] { return status().pinnedResources == 4; });
}
