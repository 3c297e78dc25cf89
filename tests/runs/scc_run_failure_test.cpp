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

using Status = SCCRunRecord::Status;

struct Case {
  std::exception_ptr failure;
  SCCRunFailure::Situation situation;
  std::string code;
  Status status;
  std::string message;
};

template <class Failure>
std::exception_ptr by(Failure failure) {
  return std::make_exception_ptr(std::move(failure));
}
std::exception_ptr refused(const char* code) { return by(SCCControlFailure(code)); }

constexpr auto kVerify = "Complete SCC verification to continue this search.";
constexpr auto kSignIn = "Sign in to SCC Online to continue this search.";
constexpr auto kPaused = "SCC is paused. It will resume when the connection is available.";
constexpr auto kInterrupted = "SCC is paused. It will resume by itself.";
constexpr auto kServiceAway = "The research service does not answer. SCC will resume when it does.";
constexpr auto kSkippable = "SCC could not complete this search. You can skip it and continue.";
constexpr auto kNoPlan = "The SCC search plan could not be prepared. Please start a new attempt.";
constexpr auto kNotSaved = "SCC content could not be saved. Check available storage and resume.";
constexpr auto kOther = "SCC could not finish. Completed searches are kept; resume to continue.";

}  // namespace

TEST(SccRunFailure, EachLeadsToItsStatusAndText) {
  const auto manual = by(DesktopFailure::manual("Sign in."));
  const SCCRunFailure::Situation running{.status = Status::running, .carriedOut = 1},
      paused{.status = Status::paused, .carriedOut = 1},
      cancelled{.status = Status::cancelled, .carriedOut = 1}, cancelledEarly{.status = Status::cancelled},
      signingIn{.status = Status::planning, .signingIn = true},
      offline{.status = Status::running, .connected = false},
      unplanned{.status = Status::planning, .hasSearch = false};
  const std::vector<Case> cases = {
      {refused("auth_required"), running, "auth_required", Status::needsConnection, kVerify},
      {refused("session_conflict"), paused, "session_conflict", Status::needsConnection, kVerify},
      {refused("planning_pending"), running, "planning_pending", Status::paused, kServiceAway},
      {by(SCCControlFailure("planning_pending", {{"run_id", "r"}})), running, "planning_pending",
       Status::paused, "The searches are still being prepared. SCC will start them by itself."},
      {refused("searches_skipped"), running, "searches_skipped", Status::failed,
       "Nothing was found, but not every search was carried out. Resume to search again."},
      {refused("insufficient_credits"), offline, "insufficient_credits", Status::failed,
       "SCC could not start. Check your account balance and try again."},
      {refused("scc_price_changed"), running, "scc_price_changed", Status::failed,
       "The SCC Online settings changed. Please retry the search."},
      {refused("ask_not_eligible"), running, "ask_not_eligible", Status::failed,
       "This question is no longer eligible for a parallel search."},
      {refused("billing_unavailable"), running, "billing_unavailable", Status::failed,
       "SCC could not start. Resume this run when account billing is available."},
      {refused("planning_failed"), running, "planning_failed", Status::failed, kNoPlan},
      {refused("planning_timeout"), running, "planning_timeout", Status::failed, kNoPlan},
      {refused("invalid_plan"), running, "invalid_plan", Status::failed, kNoPlan},
      {refused("Odd"), running, "Odd", Status::failed, kOther},
      {refused("odd"), paused, "odd", Status::paused, kOther},
      {by(SCCExecutionFailure(SCCExecutionFailure::Kind::parserChanged)), running, "parser_changed",
       Status::failed, kSkippable},
      {by(Cancelled()), running, "network_error", Status::paused, kInterrupted},
      {by(Cancelled()), offline, "network_error", Status::paused, kPaused},
      {by(Cancelled()), cancelled, "cancelled", Status::cancelled,
       "SCC search stopped. Completed paragraphs are kept."},
      {by(Cancelled()), cancelledEarly, "cancelled", Status::cancelled, "SCC search stopped."},
      {manual, paused, "network_error", Status::paused, kInterrupted},
      {manual, offline, "network_error", Status::paused, kPaused},
      {manual, signingIn, "auth_required", Status::needsConnection, kVerify},
      {by(SCCLoginNeeded()), signingIn, "auth_required", Status::needsConnection, kSignIn},
      {by(SCCLoginNeeded()), paused, "network_error", Status::paused, kInterrupted},
      {manual, running, "parser_changed", Status::failed, kSkippable},
      {by(DesktopFailure::timeout()), running, "automation_failed", Status::failed, kSkippable},
      {by(DesktopFailure::timeout()), unplanned, "automation_failed", Status::failed,
       "SCC could not finish."},
      {by(DesktopFailure::cancelled()), running, "automation_failed", Status::failed,
       "This search was interrupted in the research browser. Resume to search again, or skip it."},
      {by(HttpFailure(HttpFailure::Kind::timedOut)), running, "network_error", Status::paused, kServiceAway},
      {by(SCCSiteAway()), signingIn, "network_error", Status::paused,
       "SCC Online does not answer. The search will resume when it does."},
      {by(HttpFailure(HttpFailure::Kind::tooLarge)), running, "automation_failed", Status::failed,
       kSkippable},
      {by(NativeAuthFailure::offline()), running, "network_error", Status::paused, kServiceAway},
      {by(NativeAuthFailure::busy()), signingIn, "network_error", Status::paused,
       "The research browser is in use. SCC will resume when it is free."},
      {by(NativeAuthFailure::signedOut()), running, "automation_failed", Status::failed, kSkippable},
      {by(OfflineError::capacity()), running, "storage_failed", Status::failed, kNotSaved},
      {by(std::system_error(ENOSPC, std::generic_category())), running, "storage_failed", Status::failed,
       kNotSaved},
  };
  for (std::size_t i = 0; i < cases.size(); ++i) {
    const auto& [failure, situation, code, status, message] = cases[i];
    SCOPED_TRACE(std::to_string(i) + " " + code);
    const auto reduced = SCCRunFailure::of(failure, situation);
    EXPECT_EQ(reduced.error.code, code);
    EXPECT_EQ(reduced.status, status);
    EXPECT_EQ(reduced.error.message, message);
  }
}

TEST(SccRunFailure, TellsALogNothingButCodes) {
  EXPECT_EQ(SCCControlFailure("not_found").cause(), "not_found");
  EXPECT_EQ(SCCControlFailure("no case of mehta v. rao").cause(), "another's text");
}
