#include "runs/scc_run_failure.h"

#include <gtest/gtest.h>

#include <system_error>

#include "browser/scc_run_browser.h"
#include "core/auth_failure.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "platform/http_failure.h"
#include "research/facet_paths.h"
#include "runs/scc_run_client.h"

using namespace velmor;

namespace {

struct Case {
  std::exception_ptr failure;
  SCCRunFailure::Situation situation;
  std::string code, status, message;
};

template <class Failure>
std::exception_ptr by(Failure failure) {
  return std::make_exception_ptr(std::move(failure));
}
std::exception_ptr refused(const char* code) { return by(SCCControlFailure(code)); }

constexpr auto kVerify = "Complete SCC verification to continue this search.";
constexpr auto kSignIn = "Sign in to SCC Online to continue this search.";
constexpr auto kPaused = "SCC is paused. It will resume when the connection is available.";
constexpr auto kSkippable = "SCC could not complete this search. You can skip it and continue.";
constexpr auto kNoPlan = "The SCC search plan could not be prepared. Please start a new attempt.";
constexpr auto kNotSaved = "SCC content could not be saved. Check available storage and resume.";
constexpr auto kOther = "SCC could not finish. Completed searches are kept; resume to continue.";

}  // namespace

TEST(SccRunFailure, EachLeadsToItsStatusAndText) {
  const auto manual = by(DesktopFailure::manual("Sign in."));
  const SCCRunFailure::Situation running{.status = "running"}, paused{.status = "paused"},
      cancelled{.status = "cancelled"}, signingIn{.status = "planning", .signingIn = true},
      offline{.status = "running", .connected = false}, unplanned{.status = "planning", .hasSearch = false};
  const std::vector<Case> cases = {
      {refused("auth_required"), running, "auth_required", "needs_connection", kVerify},
      {refused("session_conflict"), paused, "session_conflict", "needs_connection", kVerify},
      {refused("planning_pending"), running, "planning_pending", "paused", kPaused},
      {refused("insufficient_credits"), offline, "insufficient_credits", "failed",
       "SCC could not start. Check your account balance and try again."},
      {refused("scc_price_changed"), running, "scc_price_changed", "failed",
       "The SCC Online settings changed. Please retry the search."},
      {refused("ask_not_eligible"), running, "ask_not_eligible", "failed",
       "This question is no longer eligible for a parallel search."},
      {refused("billing_unavailable"), running, "billing_unavailable", "failed",
       "SCC could not start. Resume this run when account billing is available."},
      {refused("planning_failed"), running, "planning_failed", "failed", kNoPlan},
      {refused("planning_timeout"), running, "planning_timeout", "failed", kNoPlan},
      {refused("invalid_plan"), running, "invalid_plan", "failed", kNoPlan},
      {refused("Odd"), running, "Odd", "failed", kOther},
      {refused("odd"), paused, "odd", "paused", kOther},
      {by(SCCExecutionFailure(SCCExecutionFailure::Kind::parserChanged)), running, "parser_changed", "failed",
       kSkippable},
      {by(Cancelled()), running, "network_error", "paused", kPaused},
      {by(Cancelled()), cancelled, "cancelled", "cancelled", kOther},
      {manual, paused, "network_error", "paused", kPaused},
      {manual, offline, "network_error", "paused", kPaused},
      {manual, signingIn, "auth_required", "needs_connection", kVerify},
      {by(SCCLoginNeeded()), signingIn, "auth_required", "needs_connection", kSignIn},
      {by(SCCLoginNeeded()), paused, "network_error", "paused", kPaused},
      {manual, running, "parser_changed", "failed", kSkippable},
      {by(DesktopFailure::timeout()), running, "automation_failed", "failed", kSkippable},
      {by(DesktopFailure::timeout()), unplanned, "automation_failed", "failed", kOther},
      {by(HttpFailure(HttpFailure::Kind::timedOut)), running, "network_error", "paused", kPaused},
      {by(HttpFailure(HttpFailure::Kind::tooLarge)), running, "automation_failed", "failed", kSkippable},
      {by(NativeAuthFailure::offline()), running, "network_error", "paused", kPaused},
      {by(NativeAuthFailure::busy()), signingIn, "network_error", "paused", kPaused},
      {by(NativeAuthFailure::signedOut()), running, "automation_failed", "failed", kSkippable},
      {by(OfflineError::capacity()), running, "storage_failed", "failed", kNotSaved},
      {by(std::system_error(ENOSPC, std::generic_category())), running, "storage_failed", "failed",
       kNotSaved},
  };
  for (std::size_t i = 0; i < cases.size(); ++i) {
    const auto& [failure, situation, code, status, message] = cases[i];
    SCOPED_TRACE(std::to_string(i) + " " + code);
    const auto reduced = SCCRunFailure::of(failure, situation);
    EXPECT_EQ(reduced.code, code);
    EXPECT_EQ(reduced.status, status);
    EXPECT_EQ(reduced.message, message);
  }
}
