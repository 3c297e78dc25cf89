#include <glib.h>
#include <gtest/gtest.h>

#include "platform/http_failure.h"
#include "research/capture_record.h"
#include "runs/run_world.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class SccRunExecutionTest : public testing::Test, protected RunWorld {
 protected:
  /// Lets the steps of this name at the research site wait until their task is cancelled.
  void hang(const std::string& at) {
    browser.beforeStep = [this, at](std::string step) -> Task<> {
      if (step != at) co_return;
      hangs = true;
      const Completion<> never;
      co_await never.wait();
    };
  }
  void proceed() {
    browser.beforeStep = [](std::string) -> Task<> { co_return; };
  }
  /// The search that is under way then.
  void skip(const std::string& id, const std::string& query) {
    runUntil([&] { return store.require(id).isSearching(query); });
    await(commands.skipSearch({{"runId", id}, {"queryId", query}}, account()));
  }
  std::string warningOf(const std::string& id, std::size_t query) {
    return store.require(id).results().at(query)->at("warnings").at(0);
  }

  bool hangs = false;
};

}  // namespace

TEST_F(SccRunExecutionTest, WorksThroughThePlanAndReports) {
  browser.snapshots = {{{"stage", "reading"}, {"totalSources", 9}, {"currentSource", 7}},
                       {{"stage", "saving"}, {"totalSources", 1}}};
  std::vector<Json> shown;
  const auto changes = observe<SCCRunChanged>([&](const auto& change) {
    shown.push_back(change.summary.at("progress").value("totalSources", Json()));
  });
  const auto id = ask();
  awaitStatus(id, "completed");
  EXPECT_EQ(browser.searched, (std::vector<std::string>{"q1", "q2", "q3"}));
  EXPECT_EQ(browser.requests.at(0).at("facetPaths"), Json({{"Supreme Court"}}));
  EXPECT_EQ(browser.requests.at(0).at("positiveTerms"), Json({"appeal", "remedy"}));
  EXPECT_EQ(std::ranges::count(shown, Json(5)), 3);
  EXPECT_EQ(service.state, "complete");
  EXPECT_EQ(service.plans, 1);
}

TEST_F(SccRunExecutionTest, TellsTheLogHowFarItCameButNotWhatWasAsked) {
  std::string told;
  const auto handler = g_log_set_handler(
      "Velmor", G_LOG_LEVEL_DEBUG,
      [](auto*, auto, const char* line, gpointer all) { *static_cast<std::string*>(all) += line; }, &told);
  hang("search");
  ask();
  runUntil([&] { return hangs; });
  g_log_remove_handler("Velmor", handler);
  EXPECT_TRUE(told.ends_with("research run: running, searching, completedQueries 0, totalQueries 3")) << told;
  EXPECT_EQ(told.find("appeal"), std::string::npos) << told;
}

TEST_F(SccRunExecutionTest, SkipsASearchThatNeverEndsAlsoOnAFullDisk) {
  browser.findJudgement();
  for (const bool isFull : {false, true}) {
    hangs = false;
    hang("extract");
    const auto id = ask();
    runUntil([&] { return hangs; });
    clock.turnAwake(SCCRunSearch::kLimit - std::chrono::seconds(1));
    runReady();
    EXPECT_EQ(status(id), "running");
    proceed();
    if (isFull)
      disk.beforeStep = [](const auto&) { throw std::system_error(ENOSPC, std::generic_category()); };
    clock.turn(std::chrono::seconds(1));
    if (isFull) {
      runUntil([&] { return !activity.execution; });
      settle();
      EXPECT_EQ(status(id), "queued");
      disk.beforeStep = [](const auto&) {};
      clock.turn(std::chrono::seconds(30));
    }
    awaitStatus(id, "completed");
    EXPECT_EQ(warningOf(id, 0), "The search “appeal 1” took too long and was skipped.");
  }
}

TEST_F(SccRunExecutionTest, GivesNoSiteUpThatIsMerelySlow) {
  for (int count = 1; count <= 8; ++count) {
    browser.snapshots.push_back({{"stage", "reading"}, {"totalSources", 8}, {"completedSources", count}});
  }
  constexpr auto kSlow = SCCRunSearch::kLimit - std::chrono::seconds(20);
  int begun = 0;
  browser.beforeStep = [&](std::string step) -> Task<> {
    if (step != "read") co_return;
    ++begun;
    co_await clock.sleep(kSlow);
  };
  const auto id = ask();
  for (int judgement = 1; judgement <= 3 * 8; ++judgement) {
    runUntil([&] { return begun == judgement; });
    clock.turnAwake(kSlow);
  }
  awaitStatus(id, "completed");
  EXPECT_EQ(store.require(id).carriedOut(), 3U);
}

TEST_F(SccRunExecutionTest, CountsWhatWasCarriedOutAndTellsThatNothingWasFoundOnlyThen) {
  const auto counted = [&](const std::string& id) {
    const Json progress = store.require(id).summary().at("progress");
    return progress.at("completedQueries").dump() + " of " + progress.at("totalQueries").dump();
  };
  hang("search");
  const auto id = ask();
  for (const auto* query : {"q1", "q2"}) skip(id, query);
  runUntil([&] { return store.require(id).isSearching("q3"); });
  EXPECT_EQ(counted(id), "2 of 3");
  skip(id, "q3");
  awaitStatus(id, "failed");
  EXPECT_EQ(error(id), "searches_skipped");
  EXPECT_EQ(counted(id), "0 of 3");
  EXPECT_EQ(service.state, "failed: automation_failed");

  browser.findJudgement();
  browser.searched.clear();
  hangs = false;
  hang("search");
  resume(id);
  runUntil([&] { return hangs; });
  proceed();  // The next search may begin before anybody hears that this one is skipped.
  skip(id, "q1");
  awaitStatus(id, "completed");
  EXPECT_EQ(service.plans, 1);
  EXPECT_EQ(counted(id), "2 of 3");
  EXPECT_EQ(service.report.at("completed_queries"), 2);
  EXPECT_EQ(service.report.at("partial"), true);
  const Json findings = await(captures.readCapture(captures::findingsOf(id), account()));
  EXPECT_EQ(findings.at("partial"), true);
  EXPECT_EQ(findings.at("warnings"),
            Json({"2 of 3 planned searches were carried out.", "The search “appeal 1” was skipped."}));
}

TEST_F(SccRunExecutionTest, HasNoFindingsAfterSkippedSearchesAlone) {
  hang("search");
  const auto id = ask();
  skip(id, "q1");
  runUntil([&] { return store.require(id).isSearching("q2"); });
  await(commands.cancel({{"runId", id}}, account()));
  settle();
  EXPECT_EQ(service.state, "failed: cancelled");
  EXPECT_FALSE(store.require(id).hasFindings());
}

/// Nothing announces some sleeps, and others only on waking.
TEST_F(SccRunExecutionTest, CountsNoSleepAsTimeOfASearch) {
  hang("extract");
  const auto id = ask();
  runUntil([&] { return hangs; });
  clock.turn(std::chrono::hours(8));
  proceed();
  suspension.suspend();
  await(suspension.resumeSuspendedRuns(account()));
  awaitStatus(id, "completed");
  for (const auto& result : store.require(id).results()) EXPECT_FALSE(result->contains("skipped"));
}

TEST_F(SccRunExecutionTest, GoesOnWithoutMatchesInTheChosenCourts) {
  browser.facets = {{"facets", {{{"path", {"High Court"}}}}}};
  const auto id = ask();
  awaitStatus(id, "completed");
  EXPECT_EQ(warningOf(id, 2), "The search “appeal 3” had no matches in your selected sources.");
}

TEST_F(SccRunExecutionTest, KeepsOfASearchWhatCanBeSaved) {
  service.searches = 8;
  for (int i = 0; i < 4; ++i) {
    browser.results["resultConsolidation"]["matches"].push_back({{"title", std::string(500'000, 'a')}});
  }
  const auto id = ask();
  runUntil([&] { return !store.require(id).results().empty(); });
  EXPECT_EQ(store.require(id).results().at(0)->at("matches").size(), 3U);
  EXPECT_EQ(warningOf(id, 0),
            "The search “appeal 1” found more than can be saved. Its first judgements were kept.");
}

TEST_F(SccRunExecutionTest, WaitsForThePersonAtTheSiteAndHoldsUpTheOthers) {
  browser.beforeStep = [](std::string) -> Task<> {
    throw DesktopFailure::manual("Sign in.");
    co_return;
  };
  const auto first = ask();
  awaitStatus(first, "needs_connection");
  EXPECT_EQ(browser.shown, 1);
  const auto second = ask();
  settle();
  EXPECT_EQ(status(second), "queued");
  proceed();
  await(commands.cancel({{"runId", first}}, account()));
  awaitStatus(second, "completed");
}

/// Whoever signs in there elsewhere ends the session of the run.
TEST_F(SccRunExecutionTest, GoesOnWithTheSearchOnceSignedInAgain) {
  for (const bool hasLogin : {true, false}) {
    bool isSignedOut = false;
    browser.searched.clear();
    browser.beforeStep = [&](std::string step) -> Task<> {
      // The results that are still shown look as if nothing had happened.
      if (step == "prepare" && hasLogin && browser.restarts == 1) isSignedOut = false;
      if (step == "search" && browser.searched.size() == 2) isSignedOut = true;
      if (isSignedOut) throw DesktopFailure::manual("Sign in.");
      co_return;
    };
    const auto id = ask();
    awaitStatus(id, hasLogin ? "completed" : "needs_connection");
    EXPECT_EQ(store.require(id).results().size(), hasLogin ? 3U : 1U);
  }
  EXPECT_EQ(browser.shown, 1);
}

TEST_F(SccRunExecutionTest, WaitsForASiteThatIsNoLongerReached) {
  bool isAway = false;
  browser.beforeStep = [&](std::string step) -> Task<> {
    if (step == "search" && browser.searched.size() == 2 && browser.restarts == 0) isAway = true;
    if (isAway && step == "prepare") throw SCCSiteAway();
    if (isAway) throw DesktopFailure::timeout();
    co_return;
  };
  const auto id = ask();
  awaitStatus(id, "paused");
  EXPECT_EQ(error(id), "network_error");
  isAway = false;
  clock.turn(std::chrono::seconds(30));
  awaitStatus(id, "completed");
}

TEST_F(SccRunExecutionTest, AnswersOfTheServiceEndInTheirStatus) {
  struct Case {
    Json reply;
    std::string status, code, known;
    bool settles = false;
  };
  const auto* const server = PlayedRunService::kServerID;
  const std::vector<Case> cases = {
      {{{"run_id", "../x"}, {"plan", service.plan()}},
       "failed",
       "automation_failed",
       "failed: automation_failed"},
      {{{"run_id", server}, {"plan", {{"queries", Json::array()}}}, {"billing", {{"refunded", false}}}},
       "failed",
       "invalid_plan",
       "failed: automation_failed"},
      {{{"run_id", server}}, "paused", "planning_pending", "paused"},
      {{{"run_id", server}, {"error_code", "insufficient_credits"}},
       "failed",
       "insufficient_credits",
       "planned"},
      {{{"run_id", server}, {"error_code", "planning_failed"}, {"billing", {{"refunded", false}}}},
       "failed",
       "planning_failed",
       "planned",
       true},
  };
  for (const auto& [reply, wanted, code, known, settles] : cases) {
    SCOPED_TRACE(reply.dump());
    service.planReply = reply;
    const auto id = ask();
    awaitStatus(id, wanted);
    EXPECT_EQ(error(id), code);
    EXPECT_EQ(service.state, known);
    EXPECT_EQ(store.require(id).awaitsRefund(), settles);
    EXPECT_TRUE(store.require(id).plan().is_null());
  }
}

TEST_F(SccRunExecutionTest, AsksAServiceThatSaysItIsAwayLessAndLess) {
  int asked = 0;
  service.beforeAnswer = [&](std::string request) -> Task<> {
    asked += request == "POST runs" ? 1 : 0;
    notify(SCCServiceAnswered{.hasServed = false});
    throw SCCControlFailure("planning_pending");
    co_return;
  };
  const auto id = ask();
  awaitStatus(id, "paused");
  for (const int seconds : {30, 60, 120, 240, 480, 600, 600}) {
    const int before = asked;
    clock.turn(std::chrono::seconds(seconds - 1));
    settle();
    EXPECT_EQ(asked, before) << seconds;
    clock.turn(std::chrono::seconds(1));
    runUntil([&] { return asked > before; });
    awaitStatus(id, "paused");
  }
  const auto expectAskedSoon = [&] {
    const int before = asked;
    clock.turn(std::chrono::seconds(30));
    runUntil([&] { return asked > before; });
    awaitStatus(id, "paused");
  };
  // The next session has pauses of its own.
  suspension.suspendAndReset();
  accounts.deactivate();
  enter();
  await(suspension.resumeSuspendedRuns(account()));
  awaitStatus(id, "paused");
  expectAskedSoon();
  // Somebody else got an answer.
  clock.turn(std::chrono::seconds(60));
  awaitStatus(id, "paused");
  notify(SCCServiceAnswered{});
  runReady();
  expectAskedSoon();
}

/// As in a hotel, where nothing tells that its sign-in page was passed.
TEST_F(SccRunExecutionTest, GoesOnWithinAMinuteOfAWorkingNetworkAndCostsLittleUntilThen) {
  int asked = 0;
  service.beforeAnswer = [&](std::string) -> Task<> {
    ++asked;
    throw HttpFailure(HttpFailure::Kind::timedOut);
    co_return;
  };
  const std::vector ids = {ask(), ask(), ask()};
  for (const auto& id : ids) awaitStatus(id, "paused");
  asked = 0;
  int saved = 0;
  disk.beforeStep = [&](const auto&) { ++saved; };
  for (int passed = 0; passed < 120; ++passed) {
    clock.turn(std::chrono::seconds(30));
    settle();
  }
  EXPECT_LE(asked, 121);
  EXPECT_EQ(saved, 0);
  service.beforeAnswer = [](std::string) -> Task<> { co_return; };
  clock.turn(std::chrono::seconds(30));
  for (const auto& id : ids) awaitStatus(id, "completed");
}

TEST_F(SccRunExecutionTest, EndsAQuestionThatTheServiceNeverTakesIn) {
  int asked = 0;
  service.beforeAnswer = [&](std::string request) -> Task<> {
    if (request != "POST runs") co_return;
    ++asked;
    notify(SCCServiceAnswered{.hasServed = false});
    throw SCCControlFailure("planning_pending");
  };
  const auto id = ask();
  awaitStatus(id, "paused");
  // A night's sleep is no time in which the service could have recovered.
  suspension.suspend();
  clock.turn(std::chrono::hours(8));
  await(suspension.resumeSuspendedRuns(account()));
  awaitStatus(id, "paused");
  for (int minute = 0; minute < 20 && status(id) == "paused"; ++minute) {
    EXPECT_EQ(error(id), "planning_pending");
    clock.turn(std::chrono::minutes(1));
    runUntil([&] { return !activity.execution; });
    settle();
  }
  EXPECT_EQ(error(id), "planning_failed");
  EXPECT_FALSE(store.require(id).owesService() || store.require(id).canResume());
  EXPECT_LE(asked, 8);
}

/// Minutes in which nobody answered, or in which the research site was away.
TEST_F(SccRunExecutionTest, EndsNoQuestionForMinutesInWhichTheServiceWasNotAsked) {
  bool fails = false, isSilent = false, siteIsAway = false;
  int asked = 0;
  service.beforeAnswer = [&](std::string request) -> Task<> {
    if (isSilent) throw HttpFailure(HttpFailure::Kind::timedOut);
    if (!fails || request != "POST runs") co_return;
    ++asked;
    notify(SCCServiceAnswered{.hasServed = false});
    throw SCCControlFailure("planning_pending");
  };
  browser.beforeStep = [&](std::string) -> Task<> {
    if (siteIsAway) throw SCCSiteAway();
    co_return;
  };
  const auto pass = [&](int minutes) {
    for (int halves = 0; halves < 2 * minutes; ++halves) {
      clock.turn(std::chrono::seconds(30));
      runUntil([&] { return !activity.execution; });
      settle();
    }
  };
  for (bool* const trouble : {&isSilent, &siteIsAway}) {
    service.state = "unknown";
    fails = true;
    const auto id = ask();
    pass(3);
    *trouble = true;
    pass(15);
    *trouble = false;
    for (const int before = asked; asked == before && status(id) == "paused";) pass(1);
    EXPECT_EQ(error(id), "planning_pending");
    fails = false;
    pass(10);
    EXPECT_EQ(status(id), "completed");
  }
}

TEST_F(SccRunExecutionTest, VisitsABrokenSiteLessAndLessAlthoughTheServiceAnswers) {
  int visits = 0;
  browser.beforeStep = [&](std::string step) -> Task<> {
    if (step == "search") throw DesktopFailure::manual("This is an error page.");
    if (step == "prepare" && ++visits > 1) throw SCCSiteAway();
    co_return;
  };
  const auto id = ask();
  awaitStatus(id, "paused");
  for (const int seconds : {30, 60, 120}) {
    const int before = visits;
    clock.turn(std::chrono::seconds(seconds - 1));
    settle();
    EXPECT_EQ(visits, before) << seconds;
    EXPECT_EQ(service.state, "paused");
    clock.turn(std::chrono::seconds(1));
    runUntil([&] { return visits > before; });
    awaitStatus(id, "paused");
  }
  proceed();
  clock.turn(std::chrono::seconds(240));
  awaitStatus(id, "completed");
}

TEST_F(SccRunExecutionTest, ForgetsWhatSearchesFoundOnceTheFindingsAreSaved) {
  const auto id = ask();
  awaitStatus(id, "completed");
  const auto checkpoint = SCCRunStore::checkpointOf(id);
  const auto saved = [&] { return await(captures.readCapture(checkpoint, account())); };
  Json earlier = saved();
  EXPECT_EQ(earlier.at("runs").at(0).at("matches"), Json::array());

  // As an earlier version left it.
  earlier["runs"][0]["matches"] = {{{"citation", "A"}}};
  await(captures.saveAutomationCapture({earlier, "title"}, checkpoint.id, captures::kRunSurface, account()));
  store.reset();
  await(store.ensureLoaded(account()));
  EXPECT_EQ(store.require(id).results().at(0)->at("matches"), Json::array());
  EXPECT_EQ(saved().at("runs").at(0).at("matches"), Json::array());
}
