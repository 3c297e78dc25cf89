#include "runs/scc_run_failure.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <system_error>

#include "browser/scc_run_browser.h"
#include "browser/scc_run_texts.h"
#include "core/auth_failure.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "platform/http_failure.h"
#include "research/facet_paths.h"
#include "runs/scc_run_client.h"

namespace velmor {
namespace {

using enum SCCRunRecord::Status;

struct Row {
  std::string_view code;
  SCCRunRecord::Status status;
  std::string_view message;
  /// Holds even if the run was paused meanwhile.
  bool isFinal = false;
  bool endsPlanning = false;
};

constexpr auto kNoAnswer = "network_error";

constexpr std::string_view kVerify = "Complete SCC verification to continue this search.";
constexpr std::string_view kPaused = "SCC is paused. It will resume when the connection is available.";
constexpr std::string_view kSkippable = "SCC could not complete this search. You can skip it and continue.";
constexpr std::string_view kNoPlan = "The SCC search plan could not be prepared. Please start a new attempt.";

constexpr auto kRows = std::to_array<Row>({
    {"auth_required", needsConnection, kVerify, true},
    {"session_conflict", needsConnection, kVerify, true},
    {kNoAnswer, paused, kPaused},
    {"planning_pending", paused, kPaused},
    {"insufficient_credits", failed, "SCC could not start. Check your account balance and try again.", true},
    {"scc_price_changed", failed, "The SCC Online settings changed. Please retry the search.", true},
    {"ask_not_eligible", failed, "This question is no longer eligible for a parallel search.", true},
    {"billing_unavailable", failed, "SCC could not start. Resume this run when account billing is available.",
     true},
    {"storage_failed", failed, "SCC content could not be saved. Check available storage and resume."},
    {"parser_changed", failed, kSkippable},
    {"automation_failed", failed, kSkippable},
    {"planning_failed", failed, kNoPlan, true, true},
    {"planning_timeout", failed, kNoPlan, true, true},
    {"invalid_plan", failed, kNoPlan, true, true},
});
/// For every other code, which the service may name.
constexpr Row kOther{{}, failed, "SCC could not finish. Completed searches are kept; resume to continue."};

const Row& rowOf(std::string_view code) {
  const auto* row = std::ranges::find(kRows, code, &Row::code);
  return row == kRows.end() ? kOther : *row;
}

bool isStopped(const SCCRunFailure::Situation& situation) {
  return situation.status == cancelled || situation.status == paused;
}

/// Of a failure in the middle of a run that nobody has stopped.
std::string codeOfStep(const std::exception_ptr& failure, bool signingIn) {
  constexpr auto kRefused = "automation_failed", kNotSaved = "storage_failed";
  try {
    std::rethrow_exception(failure);
  } catch (const DesktopFailure& refused) {
    if (refused.kind() != DesktopFailure::Kind::manual) return kRefused;
    return signingIn ? "auth_required" : "parser_changed";
  } catch (const HttpFailure& unanswered) {
    return unanswered.isLostNetwork() ? kNoAnswer : kRefused;
  } catch (const NativeAuthFailure& refused) {
    const bool passes =
        refused.kind() == NativeAuthFailure::Kind::offline || refused.kind() == NativeAuthFailure::Kind::busy;
    return passes ? kNoAnswer : kRefused;
  } catch (const OfflineError&) {
    return kNotSaved;
  } catch (const std::system_error&) {
    return kNotSaved;
  } catch (...) {
    return kRefused;
  }
}

bool isForLogin(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const SCCLoginNeeded&) {
    return true;
  } catch (...) {
    return false;
  }
}

std::string codeOf(const std::exception_ptr& failure, const SCCRunFailure::Situation& situation) {
  bool isInterrupted = false;
  try {
    std::rethrow_exception(failure);
  } catch (const SCCControlFailure& refused) {
    return refused.code();
  } catch (const SCCExecutionFailure&) {
    return "parser_changed";
  } catch (const Cancelled&) {
    isInterrupted = true;
  } catch (...) {
    isInterrupted = isStopped(situation);
  }
  if (situation.status == cancelled) return "cancelled";
  if (isInterrupted || !situation.connected) return kNoAnswer;
  return codeOfStep(failure, situation.signingIn);
}

}  // namespace

bool SCCRunFailure::isLostNetwork(const std::exception_ptr& failure) {
  return failure && codeOfStep(failure, false) == kNoAnswer;
}

SCCRunFailure SCCRunFailure::of(const std::exception_ptr& failure, const Situation& situation) {
  const auto code = codeOf(failure, situation);
  const Row& row = rowOf(code);
  auto message = row.message;
  if (message == kVerify && isForLogin(failure)) message = kSCCSignIn;
  if (message == kSkippable && !situation.hasSearch) message = kOther.message;
  const bool staysStopped = situation.status == cancelled || (isStopped(situation) && !row.isFinal);
  return {.error = {code, std::string(message)},
          .status = staysStopped ? situation.status : row.status,
          .endsPlanning = row.endsPlanning};
}

}  // namespace velmor
