#include "runs/scc_runs.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "core/desktop_failure.h"
#include "research/capture_world.h"
#include "research/with.h"
#include "runs/scc_run_findings.h"
#include "runs/scc_run_pruning.h"
#include "support/hooked_files.h"
#include "support/stalls.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace fs = std::filesystem;

namespace {

constexpr auto kId = "0f8fad5b-d9cb-469f-a165-70867728950e";
const Json kRequest = {{"submission_id", kId}, {"query", "May he appeal?"}, {"mode", "search"}};

/// The records of Ada's runs and the page's commands, without anybody who executes them.
class SccRunsTest : public VaultTest {
 protected:
  SccRunsTest() { fence.update(1, "ada"); }
  ~SccRunsTest() override { await(lastingWork()); }

  Json start(bool resume = false, Json request = kRequest) {
    if (resume) request["resume"] = true;
    return await(runs.start(std::move(request), account())).at("run");
  }
  std::string stop(const std::string& status) {
    store.require(kId).stop(status, {"cancelled", "Stopped."}, std::nullopt, clock.date());
    return codeOf([&] { await(store.persist(kId, account())); });
  }
  /// What a new process finds.
  Json reloaded() {
    store.reset();
    return await(runs.listRuns(Json::object(), account())).at("runs");
  }
  void fillDisk(bool full) {
    disk.beforeStep = [full](const auto&) {
      if (full) throw std::system_error(ENOSPC, std::generic_category());
    };
  }

  HookedFiles disk;
  CaptureWorld world{folder.path(), accounts, disk};
  NativeAuthSessionFence fence;
  NetworkState network;
  SCCRunState state;
  SCCRunStore store{{world.vault, world.store, accounts, fence, clock}};
  SCCRuns runs{{store, state, accounts, network, clock}};
};

}  // namespace

TEST_F(SccRunsTest, ASubmissionMakesOneRunHoweverOftenItComes) {
  const Json first = start();
  EXPECT_EQ(first["status"], "queued");
  EXPECT_EQ(first["revision"], 1);
  EXPECT_EQ(start(), first);
  EXPECT_EQ(reloaded(), Json::array({first}));
  EXPECT_THROW(start(false, with(kRequest, "/query", "Another question")), DesktopFailure);

  network.set(false);
  EXPECT_EQ(start(), first);
  EXPECT_EQ(stop("cancelled"), "success");
  EXPECT_THROW(start(true), DesktopFailure);
  network.set(true);
  EXPECT_EQ(start()["status"], "cancelled");
  EXPECT_EQ(start(true)["status"], "queued");
}

TEST_F(SccRunsTest, WhatCannotBeSavedNowIsSavedLater) {
  fillDisk(true);
  EXPECT_ANY_THROW(start());
  EXPECT_TRUE(store.ids().empty());
  EXPECT_FALSE(store.hasUnsaved());

  fillDisk(false);
  start();
  fillDisk(true);
  EXPECT_ANY_THROW(stop("cancelled"));
  EXPECT_ANY_THROW(start(true));
  EXPECT_EQ(store.require(kId).status(), "cancelled");
  EXPECT_TRUE(store.hasUnsaved());
  EXPECT_EQ(store.publishedRuns().at(kId)["status"], "cancelled");

  fillDisk(false);
  await(store.saveUnsaved(account()));
  EXPECT_FALSE(store.hasUnsaved());
  EXPECT_EQ(reloaded()[0]["status"], "cancelled");
}

TEST_F(SccRunsTest, ARunThatCannotBeReadNowIsNotOverwritten) {
  const Json first = start();
  const auto file = await(world.vault.run([](OfflineVault& opened) {
                      return opened.readableAsset(SCCRunStore::checkpointOf(kId), "capture");
                    })).file;
  const auto aside = folder.path() / "aside";
  fs::rename(file, aside);
  fs::create_directory(file);
  EXPECT_TRUE(reloaded().empty());
  EXPECT_ANY_THROW(start());

  fs::remove(file);
  fs::rename(aside, file);
  EXPECT_EQ(start(), first);
}

TEST_F(SccRunsTest, ALoadThatAResetOvertookChangesNothing) {
  start();
  store.reset();
  const auto load = spawn([&]() -> Task<> { co_await store.ensureLoaded(account()); });
  const auto overtaking = spawn([&]() -> Task<> {
    store.reset();
    co_await store.ensureLoaded(account());
  });
  EXPECT_EQ(codeOf([&] { await(load); }), "ACCOUNT_CHANGED");
  await(overtaking);
  EXPECT_EQ(store.ids(), std::vector<std::string>{kId});
}

TEST_F(SccRunsTest, ResumingWaitsForTheEndOfTheRunAndGivesWayToACancel) {
  for (const bool isCancelled : {false, true}) {
    start();
    stop("paused");
    const Completion<> end;
    const auto execution = spawn([end]() -> Task<> { co_await end.wait(); });
    state.execution = {kId, execution};
    const auto resuming =
        spawn([&]() -> Task<> { co_await runs.start(with(kRequest, "/resume", true), account()); });
    runUntil([&] { return state.resuming.contains(kId); });
    EXPECT_EQ(store.require(kId).status(), "paused");
    if (isCancelled) state.resuming.erase(kId);
    end.resolve();
    await(resuming);
    state.execution.reset();
    EXPECT_EQ(store.require(kId).status(), isCancelled ? "paused" : "queued");
  }
}

TEST_F(SccRunsTest, PublishesManyFindingsWithoutStoppingTheMainLoop) {
  start();
  auto& record = store.require(kId);
  Json queries = Json::array();
  for (int i = 0; i < 3; ++i) {
    const auto query = "q" + std::to_string(i);
    Json matches = Json::array();
    for (int j = 0; j < 5000; ++j) matches.push_back({{"id", j}, {"text", std::string(950, 'a')}});
    queries.push_back({{"id", query}});
    record.runs.push_back(SCCRunRecord::query({{"queryId", query},
                                               {"identity_version", 1},
                                               {"matches", std::move(matches)},
                                               {"warnings", {"One warning"}}}));
  }
  record.fields["plan"] = {{"queries", queries}};
  record.fields["controlOutbox"] = {{"action", "progress"}};
  record.run()["status"] = "running";

  SCCRunFindings findings{{store, world.store, accounts, clock}};
  Stalls stalls;
  stalls.start();
  await(findings.publishFindings(kId, SCCRunFindings::Part::all, account()));
  // With sanitizers, and other tests beside it, what takes 50 ms for a person may take much longer.
  EXPECT_LT(stalls.longest(), std::chrono::milliseconds(300));

  EXPECT_EQ(record.status(), "completed");
  EXPECT_FALSE(record.fields.contains("controlOutbox"));
  EXPECT_EQ(record.fields["outbox"]["completed_queries"], 3);
  EXPECT_EQ(record.fields["outbox"]["partial"], false);
  record.run()["status"] = "running";
  EXPECT_TRUE(await(findings.completeRun(kId, account())));
  EXPECT_EQ(record.status(), "completed");
}

TEST_F(SccRunsTest, KeepsAHundredFinishedRunsAndWhatIsStillOwed) {
  await(store.ensureLoaded(account()));
  for (int i = 0; i < 103; ++i) {
    const auto id = "run-" + std::to_string(1000 + i);
    auto record = SCCRunRecord::queued(with(kRequest, "/submission_id", id), "ada", clock.date());
    record.updateRun({.status = "completed"});
    record.run()["finishedAt"] = std::to_string(1000 + i);
    if (i == 0) record.fields["outbox"] = Json::object();
    store.put(id, std::move(record));
    await(store.persist(id, account()));
  }
  SCCRunPruning pruning(store, world.vault);
  await(pruning.pruneFinishedRuns(account()));
  const auto left = store.ids();
  EXPECT_EQ(left.size(), 101U);
  EXPECT_EQ(left[0], "run-1000");
  EXPECT_EQ(left[1], "run-1003");
  EXPECT_EQ(await(world.vault.run([](OfflineVault& opened) { return opened.list().size(); })), 101U);
}
