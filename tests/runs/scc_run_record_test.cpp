#include "runs/scc_run_record.h"

#include <gtest/gtest.h>

#include "research/with.h"
#include "runs/run_world.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// What earlier and later versions of the program find in the vault.
class SccRunRecordTest : public testing::Test, protected RunWorld {
 protected:
  /// But for the plan, and for the id, which reads "the run".
  Json saved(const std::string& id) {
    const Json stored = await(captures.readCapture(SCCRunStore::checkpointOf(id), account()));
    EXPECT_EQ(stored.at("plan"), service.plan());
    auto text = with(stored, "/plan").dump();
    for (auto at = text.find(id); at != std::string::npos; at = text.find(id)) {
      text.replace(at, id.size(), "the run");
    }
    return parseJson(text);
  }
  static Json found(const char* query) {
    return {
        {"queryId", query}, {"identity_version", 1}, {"matches", Json::array()}, {"warnings", Json::array()}};
  }
};

}  // namespace

TEST_F(SccRunRecordTest, KeepsItsFormInTheVault) {
  bool isSearching = false;
  browser.beforeStep = [&](std::string step) -> Task<> {
    isSearching = step == "search" && browser.searched.size() == 2;
    if (isSearching) co_await Completion<>().wait();
  };
  Json asked = question(asciiLowerCased(newUuid()));
  const auto id = ask(asked);
  runUntil([&] { return isSearching; });
  Json expected = parseJson(R"({
      "planningSent": true,
      "executingQueryId": "q2",
      "run": {"contract_version": 2, "findingsVersion": 1, "id": "the run", "ownerId": "ada",
              "query": "May he appeal?", "mode": "search", "status": "running", "revision": 8,
              "createdAt": "2026-01-02T00:00:00Z", "updatedAt": "2026-01-02T00:00:00Z",
              "progress": {"stage": "searching", "completedQueries": 1, "totalQueries": 3},
              "syncStatus": "synced",
              "serverRunId": "0b6c1b0e-5a0c-4d0c-9a63-2f3c8d2b7a11"}})");
  asked["submission_id"] = "the run";
  expected["input"] = asked;
  expected["run"]["parent"] = asked["parent"];
  expected["runs"] = Json::array({found("q1")});
  EXPECT_EQ(saved(id), expected);

  // From here on the service takes no message.
  service.beforeAnswer = [](std::string) -> Task<> {
    throw SCCControlFailure("odd");
    co_return;
  };
  await(commands.pauseRun({{"runId", id}, {"queryId", "q2"}}, account()));
  settle();
  expected.erase("executingQueryId");
  expected["manualPause"] = true;
  expected["run"].update(
      {{"status", "paused"},
       {"revision", 9},
       {"error",
        {{"code", "user_paused"}, {"message", "Paused. Resume to continue with the same search plan."}}}});
  expected["run"]["progress"]["stage"] = "paused";
  EXPECT_EQ(saved(id), expected);

  await(commands.cancel({{"runId", id}}, account()));
  settle();
  const Json cancelled = saved(id);
  EXPECT_EQ(cancelled.at("outbox"), parseJson(R"({"contract_version": 2, "paragraph_count": 0,
      "source_count": 0, "completed_queries": 1, "total_queries": 3, "partial": true})"));
  EXPECT_EQ(cancelled["run"]["capture"], parseJson(R"({"kind": "automationCapture", "id": "the run",
      "surface": "sccCaptureV2"})"));
  EXPECT_EQ(cancelled["run"]["syncStatus"], "pending");
}

TEST_F(SccRunRecordTest, TakesUpOlderRunsWithoutLosingWhatItDoesNotKnow) {
  activity.suspended = true;
  const auto id = ask();
  Json older = store.require(id).toStored();
  older["later"] = {{"version", 3}};
  older["run"].update({{"status", "partial"}, {"later", 4}});
  older["plan"] = service.plan();
  // By a version that told judgements apart less well.
  older["runs"] = Json::array({with(found("q1"), "/identity_version")});
  store.put(id, *SCCRunRecord::fromStored(older, "ada"));
  EXPECT_EQ(store.require(id).toStored(), older);
  EXPECT_TRUE(store.require(id).canResume());

  // By one that counted skipped searches as carried out.
  Json complete = with(older, "/runs/0", with(found("q1"), "/skipped", true));
  complete["run"].update({{"status", "completed"}, {"progress", {{"completedQueries", 1}}}});
  const Json progress = SCCRunRecord::fromStored(complete, "ada")->summary().at("progress");
  EXPECT_EQ(progress.at("completedQueries"), 0);

  activity.suspended = false;
  resume(id);
  awaitStatus(id, "completed");
  EXPECT_EQ(browser.searched, (std::vector<std::string>{"q1", "q2", "q3"}));
  const Json now = saved(id);
  EXPECT_EQ(now.at("later"), older["later"]);
  EXPECT_EQ(now["run"].at("later"), 4);
}
