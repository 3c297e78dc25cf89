/*
 * Sorts an exception into a named cause, then looks that up in `SCCRunCause` for the code, the
 * text and the status the run gets. What the service or the search itself reported counts first;
 * after that the run's situation can outweigh the exception, whose type decides only when nothing
 * else explains it.
 */
#include "runs/scc_run_failure.h"

#include <string_view>
#include <system_error>

#include "browser/scc_run_browser.h"
#include "core/auth_failure.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "platform/http_failure.h"
#include "research/facet_paths.h"
#include "runs/scc_run_cause.h"
#include "runs/scc_run_client.h"

namespace velmor {
namespace {

constexpr auto kNoAnswer = "network_error";

bool isStopped(const SCCRunFailure::Situation& situation) {
  using enum SCCRunRecord::Status;
  return situation.status == cancelled || situation.status == paused;
}

/// Of a failure in the middle of a run that nobody has stopped, while there is a network.
std::string_view causeOfStep(const std::exception_ptr& failure, bool signingIn) {
  constexpr auto kRefused = "automation_failed", kNotSaved = "storage_failed";
  try {
    std::rethrow_exception(failure);
  } catch (const SCCLoginNeeded&) {
    // The same failure means a missing login while signing in, but a changed page in the middle of
    // a search.
    return signingIn ? "login needed" : "parser_changed";
  } catch (const SCCSiteAway&) {
    return "site away";
  } catch (const DesktopFailure& refused) {
    if (refused.kind() == DesktopFailure::Kind::cancelled) return "search interrupted";
    if (refused.kind() != DesktopFailure::Kind::manual) return kRefused;
    return signingIn ? "auth_required" : "parser_changed";
  } catch (const HttpFailure& unanswered) {
    return unanswered.isLostNetwork() ? "service silent" : kRefused;
  } catch (const NativeAuthFailure& refused) {
    if (refused.kind() == NativeAuthFailure::Kind::offline) return "service silent";
    if (refused.kind() != NativeAuthFailure::Kind::busy) return kRefused;
    return signingIn ? "browser in use" : "was interrupted";
  } catch (const OfflineError&) {
    return kNotSaved;
  } catch (const std::system_error&) {
    return kNotSaved;
  } catch (...) {
    return kRefused;
  }
}

/// Its name, or a code that only the service knows.
std::string causeOf(const std::exception_ptr& failure, const SCCRunFailure::Situation& situation) {
  bool isInterrupted = false;
  try {
    std::rethrow_exception(failure);
  } catch (const SCCControlFailure& refused) {
    // Without a word of its own, nobody knows whether the service prepares the searches.
    const bool isAway = refused.code() == "planning_pending" && refused.response().is_null();
    return isAway ? "service away" : refused.code();
  } catch (const SCCExecutionFailure&) {
    return "parser_changed";
  } catch (const Cancelled&) {
    isInterrupted = true;
  } catch (...) {
    // In a stopped run, whatever was thrown counts as a consequence of the stop.
    isInterrupted = isStopped(situation);
  }
  // The order matters: a paused run without a network gets `network_error`, not "was interrupted",
  // while a cancelled one is "cancelled" either way.
  if (situation.status == SCCRunRecord::Status::cancelled) return "cancelled";
  if (!situation.connected) return kNoAnswer;
  return std::string(isInterrupted ? "was interrupted" : causeOfStep(failure, situation.signingIn));
}

}  // namespace

bool SCCRunFailure::isLostNetwork(const std::exception_ptr& failure) {
  // The null check must come first, since rethrowing an empty pointer is undefined. Codes are
  // compared, not names, so causes under different names count alike if they share this code.
  return failure && SCCRunCause::named(causeOfStep(failure, false)).code == kNoAnswer;
}

SCCRunFailure SCCRunFailure::of(const std::exception_ptr& failure, const Situation& situation) {
  const auto name = causeOf(failure, situation);
  const auto& cause = SCCRunCause::named(name);
  // Without a current search the text must not offer to skip one, so the text of the unnamed cause
  // is used. Code and status still come from the cause found.
  const bool hasNoSkip = cause.then == SCCRunCause::Then::canSkip && !situation.hasSearch;
  // Cancelled is kept whatever the cause. Paused gives way to a final cause: a paused run whose
  // cause is final takes that cause's status, and with any other cause it stays paused.
  const bool staysStopped =
      situation.status == SCCRunRecord::Status::cancelled || (isStopped(situation) && !cause.isFinal());
  // A cause with an empty name means that the name wasn't known, as with a code only the service
  // uses; that code is then passed on unchanged.
  return {.error = {cause.name.empty() ? name : std::string(cause.code),
                    (hasNoSkip ? SCCRunCause::named({}) : cause).textAfter(situation.carriedOut)},
          .status = staysStopped ? situation.status : cause.status(),
          .endsPlanning = cause.then == SCCRunCause::Then::hasNoPlan};
}

}  // namespace velmor
