#include "runs/scc_run_commands.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "core/desktop_failure.h"
#include "research/capture_record.h"
#include "research/with.h"
#include "runs/run_world.h"
#include "support/stalls.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace fs = std::filesystem;
using Status = SCCRunRecord::Status;

namespace {

constexpr auto kId = "0f8fad5b-d9cb-469f-a165-70867728950e";
const Json kRequest = {{"submission_id", kId}, {"query", "May he appeal?"}, {"mode", "search"}};

/// The records of Ada's runs and the page's commands, without anybody who executes them.
class SccRunCommandsTest : public testing::Test, protected RunWorld {
 protected:
  SccRunCommandsTest() { activity.suspended = true; }

  Json start(bool resume = false, Json request = kRequest) {
    if (resume) request["resume"] = true;
    return await(commands.start(std::move(request), account())).at("run");
  }
  std::string stop(Status status) {
    store.require(kId).stop(status, {"cancelled", "Stopped."}, clock.date());
    return codeOf([&] { await(store.persist(kId, account())); });
  }
  /// What a new process finds.
  Json reloaded() {
    store.reset();
    return await(commands.listRuns(Json::object(), account())).at("runs");
  }
  /// One that finished later than those with a smaller number.
  std::string putFinished(int number, const Json& more = Json::object()) {
    const auto id = "run-" + std::to_string(number);
    Json stored = SCCRunRecord::queued(kRequest, "ada", clock.date()).toStored();
    stored["run"].update({{"id", id}, {"status", "completed"}, {"finishedAt", std::to_string(number)}});
    stored.update(more);
    store.put(id, *SCCRunRecord::fromStored(std::move(stored), "ada"));
    return id;
  }
  void fillDisk(bool full) {
    disk.beforeStep = [full](const auto&) {
      if (full) throw std::system_error(ENOSPC, std::generic_category());
    };
  }
};

}  // namespace

TEST_F(SccRunCommandsTest, ASubmissionMakesOneRunHoweverOftenItComes) {
  const Json first = start();
  EXPECT_EQ(first["status"], "queued");
  EXPECT_EQ(first["revision"], 1);
  EXPECT_EQ(start(), first);
  EXPECT_EQ(reloaded(), Json::array({first}));
  EXPECT_THROW(start(false, with(kRequest, "/query", "Another question")), DesktopFailure);

  network.set(false);
  EXPECT_EQ(start(), first);
  EXPECT_EQ(stop(Status::cancelled), "success");
  EXPECT_THROW(start(true), DesktopFailure);
  network.set(true);
  EXPECT_EQ(start()["status"], "cancelled");
  EXPECT_EQ(start(true)["status"], "queued");
}

TEST_F(SccRunCommandsTest, WhatCannotBeSavedNowIsSavedLater) {
  fillDisk(true);
  EXPECT_ANY_THROW(start());
  EXPECT_TRUE(store.ids().empty());
  EXPECT_FALSE(store.hasUnsaved());

  fillDisk(false);
  start();
  fillDisk(true);
  EXPECT_ANY_THROW(stop(Status::cancelled));
  EXPECT_ANY_THROW(start(true));
  EXPECT_EQ(store.require(kId).status(), Status::cancelled);
  EXPECT_TRUE(store.hasUnsaved());
  EXPECT_EQ(store.publishedRuns().at(kId)["status"], "cancelled");

  fillDisk(false);
  await(store.saveUnsaved(account()));
  EXPECT_FALSE(store.hasUnsaved());
  EXPECT_EQ(reloaded()[0]["status"], "cancelled");
}

TEST_F(SccRunCommandsTest, ARunThatCannotBeReadNowIsNotOverwritten) {
  const Json first = start();
  const auto file = await(vault.run([](OfflineVault& opened) {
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

TEST_F(SccRunCommandsTest, ALoadThatAResetOvertookChangesNothing) {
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

TEST_F(SccRunCommandsTest, ResumingWaitsForTheEndOfTheRunAndGivesWayToACancel) {
  for (const bool isCancelled : {false, true}) {
    start();
    stop(Status::paused);
    const Completion<> end;
    const auto execution = spawn([end]() -> Task<> { co_await end.wait(); });
    activity.execution = {kId, execution};
    const auto resuming =
        spawn([&]() -> Task<> { co_await commands.start(with(kRequest, "/resume", true), account()); });
    runUntil([&] { return activity.resuming.contains(kId); });
    EXPECT_EQ(store.require(kId).status(), Status::paused);
    if (isCancelled) activity.resuming.erase(kId);
    end.resolve();
    await(resuming);
    activity.execution.reset();
    EXPECT_EQ(store.require(kId).status(), isCancelled ? Status::paused : Status::queued);
  }
}

TEST_F(SccRunCommandsTest, PublishesManyFindingsWithoutStoppingTheMainLoop) {
  start();
  Json stored = store.require(kId).toStored();
  Json queries = Json::array();
  for (int i = 0; i < 3; ++i) {
    const auto query = "q" + std::to_string(i);
    Json matches = Json::array();
    for (int j = 0; j < 5000; ++j) matches.push_back({{"id", j}, {"text", std::string(950, 'a')}});
    queries.push_back({{"id", query}});
    stored["runs"].push_back({{"queryId", query},
                              {"identity_version", 1},
                              {"matches", std::move(matches)},
                              {"warnings", {"One warning"}}});
  }
  stored["plan"] = {{"queries", queries}};
  stored["controlOutbox"] = {{"action", "progress"}};
  store.put(kId, *SCCRunRecord::fromStored(std::move(stored), "ada"));

  Stalls stalls;
  stalls.start();
  await(runs.findings.publishFindings(kId, SCCRunFindings::Part::all, account()));
  // With sanitizers, and other tests beside it, what takes 50 ms for a person may take much longer.
  EXPECT_LT(stalls.longest(), std::chrono::milliseconds(300));

  auto& record = store.require(kId);
  EXPECT_EQ(record.status(), Status::completed);
  EXPECT_TRUE(record.owed(SCCRunRecord::Message::control).is_null());
  const Json& report = record.owed(SCCRunRecord::Message::report);
  EXPECT_EQ(report["completed_queries"], 3);
  EXPECT_EQ(report["partial"], false);
  record.requeue();
  EXPECT_TRUE(await(runs.findings.completeRun(kId, account())));
  EXPECT_EQ(record.status(), Status::completed);
}

TEST_F(SccRunCommandsTest, KeepsAHundredFinishedRunsAndWhatIsStillOwed) {
  await(store.ensureLoaded(account()));
  for (int i = 0; i < 103; ++i) {
    const auto id = putFinished(1000 + i, i == 0 ? Json{{"outbox", Json::object()}} : Json::object());
    await(store.persist(id, account()));
  }
  await(runs.pruning.pruneFinishedRuns(account()));
  const auto left = store.ids();
  EXPECT_EQ(left.size(), 101U);
  EXPECT_EQ(left[0], "run-1000");
  EXPECT_EQ(left[1], "run-1003");
  EXPECT_EQ(await(vault.run([](OfflineVault& opened) { return opened.list().size(); })), 101U);
}

TEST_F(SccRunCommandsTest, KeepsAThousandFiledRunsWithoutKeepingAnybodyWaiting) {
  constexpr int kRuns = 1000;
  OfflineIndex index;
  for (int i = 0; i < kRuns; ++i) {
    const auto findings = captures::findingsOf(putFinished(kRuns + i));
    index.resources[findings.storageKey()] = {.manifest = {.resource = findings},
                                              .references = {"case:C-2026-1"}};
  }
  replaceFile(place / "vault" / account().directoryName() / "index.sealed",
              ChunkCipher::sealJSON(index, account().key, "index.ada.v1"));
  await(vault.run([](OfflineVault& opened) { opened.open(); }));

  Stalls stalls;
  stalls.start();
  await(runs.pruning.pruneFinishedRuns(account()));
  EXPECT_LT(stalls.longest(), std::chrono::milliseconds(300));
  EXPECT_EQ(store.ids().size(), std::size_t{kRuns});
}
