#include "core/identifiers.h"
#include "core/text.h"
#include "platform/transit_file.h"
#include "runs/computer_use_api.h"
#include "runs/played_run_browser.h"
#include "runs/run_services.h"
#include "support/session_journey.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kPlanning = "POST https://api.velmor.test/knowledge-bases/scc/runs";

/// Runs of somebody who is signed in, with the sandbox's research service and a played browser.
class ResearchService : public SessionJourney {
 protected:
  ResearchService() { (void)await(service->signIn("ada@example.test", "Sandbox-Pass-1", "form")); }
  ~ResearchService() override {
    runs.suspension.suspendAndReset();
    accounts->deactivate();
    await(lastingWork());
    runReady();
  }
  OfflineAccount account() const { return accounts->requireAccount(); }

  /// What is left of a question once nothing more happens by itself: the run's status, and its error.
  std::string outcomeOf(const std::string& question) {
    id = asciiLowerCased(newUuid());
    await(runs.commands.start({{"submission_id", id}, {"query", question}, {"mode", "search"}}, account()));
    return settled();
  }
  std::string settled() {
    runUntil([this] { return !runs.store.require(id).goesOn() && !runs.activity.execution; });
    await(lastingWork());
    runReady();
    const Json run = runs.store.require(id).summary();
    return run.at("status").get<std::string>() +
           (run.contains("error") ? ", " + run["error"].at("code").get<std::string>() : "");
  }
  /// Lets the time pass after which a paused run goes on by itself.
  void tryAgain() {
    clock.turn(10min);
    runUntil([this] { return runs.store.require(id).goesOn(); });
  }
  Json known() const { return sandbox.ask("GET", "/runs").back(); }

  NetworkState online;
  std::filesystem::path transit = emptyTransitFolder(folder.path() / "transit");
  Isolated<OfflineVault> vault{std::make_unique<OfflineVault>(folder.path() / "vault", *accounts, clock)};
  SCCCaptureStore captures{{.vault = vault, .accounts = *accounts, .transitFolder = transit}};
  PlayedRunBrowser browser;
  ComputerUseAPI api{
      {.http = network,
       .accounts = *accounts,
       .network = online,
       .idToken = [this](bool renew) -> Task<std::string> { co_return co_await service->idToken(renew); }}};
  RunServices runs{{.vault = vault,
                    .captures = captures,
                    .browser = browser,
                    .accounts = *accounts,
                    .fence = fence,
                    .network = online,
                    .clock = clock},
                   api};
  std::string id;
};

}  // namespace

TEST_F(ResearchService, LearnsThatARunIsComplete) {
  EXPECT_EQ(outcomeOf("May a tenant be evicted without notice?"), "completed");
  runUntil([this] { return !runs.store.require(id).owesService(); });
  const Json run = known();
  EXPECT_EQ(run.at("state"), "completed");
  EXPECT_EQ(run.at("charge"), 5);
  EXPECT_EQ(run.at("messages").back(), parseJson(R"({"action": "complete", "contract_version": 2,
      "partial": false, "paragraph_count": 0, "source_count": 0, "completed_queries": 3, "total_queries": 3})"));
}

TEST_F(ResearchService, EachAnswerEndsInItsStatus) {
  const std::vector<std::pair<Json, std::string>> answers = {
      {{{"refusal", "insufficient_credits"}}, "failed, insufficient_credits"},
      {{{"refusal", "billing_unavailable"}}, "failed, billing_unavailable"},
      {{{"refusal", "scc_price_changed"}}, "failed, scc_price_changed"},
      {{{"refusal", "ask_not_eligible"}}, "failed, ask_not_eligible"},
      {{{"refusal", "planning_failed"}}, "failed, planning_failed"},
      {{{"refusal", "planning_timeout"}}, "failed, planning_timeout"},
      {{{"refusal", "invalid_plan"}}, "failed, invalid_plan"},
      {{{"refusal", ""}, {"plan", "broken"}}, "failed, invalid_plan"},
      {{{"plan", "whole"}, {"run_id", "../x"}}, "failed, automation_failed"},
  };
  for (const auto& [switches, expected] : answers) {
    sandbox.ask("POST", "/runs/service", switches);
    EXPECT_EQ(outcomeOf("May he appeal?"), expected);
  }
  EXPECT_EQ(sandbox.ask("GET", "/requests").dump().find("../x"), std::string::npos);
}

TEST_F(ResearchService, GoesOnWithAPlanThatComesLateAndIsChargedOnce) {
  sandbox.ask("POST", "/runs/service", {{"plan_after", 1}});
  EXPECT_EQ(outcomeOf("May he appeal?"), "paused, planning_pending");

  const std::vector<std::pair<Json, std::string>> answers = {
      {{{"status", 502}, {"body", "Bad gateway"}, {"headers", {{"Content-Type", "text/html"}}}},
       "paused, planning_pending"},
      // A hotel's page to sign in.
      {{{"status", 200}, {"body", "Welcome"}, {"headers", {{"Content-Type", "text/html"}}}},
       "paused, network_error"},
      {{{"drop", true}}, "paused, network_error"},
      {{{"silence", true}}, "paused, network_error"},
  };
  for (auto [answer, expected] : answers) {
    answer["at"] = kPlanning;
    sandbox.ask("POST", "/failures", answer);
    tryAgain();
    if (answer.contains("silence")) {
      runUntil([this] { return sandbox.ask("GET", "/requests").back().at("request") == kPlanning; });
      clock.turn(25s);
    }
    EXPECT_EQ(settled(), expected);
    sandbox.ask("DELETE", "/failures");
  }
  tryAgain();
  EXPECT_EQ(settled(), "completed");
  EXPECT_EQ(known().at("charge"), 5);
}

TEST_F(ResearchService, AsksForARefundUntilItHasCome) {
  sandbox.ask("POST", "/runs/service", {{"refusal", "planning_failed"}, {"refund_after", 2}});
  EXPECT_EQ(outcomeOf("May he appeal?"), "failed, planning_failed");
  EXPECT_TRUE(runs.store.require(id).owesService());
  int passes = 0;
  const auto watch = observe<SCCRunPassEnded>([&](const auto&) { ++passes; });
  for (const int asked : {2, 3}) {
    clock.turn(30s);
    runUntil([&] { return passes == asked - 1; });
    EXPECT_EQ(known().at("asked"), asked);
  }
  EXPECT_FALSE(runs.store.require(id).owesService());
}
