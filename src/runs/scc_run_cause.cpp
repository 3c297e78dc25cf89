/*
 * Keeps one table of the reasons for which a run stops, and derives the run's status and the text
 * for people from a row. A caller looks a reason up by name and gets a reference to a constant,
 * which stays valid for the whole program. A name without a row gets a general cause, so a lookup
 * has no failure to handle. Fields that a row leaves out take the defaults of the struct.
 */
#include "runs/scc_run_cause.h"

#include <algorithm>
#include <array>

#include "browser/scc_run_texts.h"

namespace velmor {
namespace {

using enum SCCRunCause::Then;

// Each of these is the name of one row and the code of others, so they are written once.
constexpr auto kNoAnswer = "network_error", kNoPlanYet = "planning_pending", kNoLogin = "auth_required";

constexpr auto kVerify = "Complete SCC verification to continue this search.";
constexpr auto kServiceAway = "The research service does not answer. SCC will resume when it does.";
constexpr auto kSkippable = "SCC could not complete this search. You can skip it and continue.";
constexpr auto kNoPlan = "The SCC search plan could not be prepared. Please start a new attempt.";

/// No code has a space.
constexpr auto kCauses = std::to_array<SCCRunCause>({
    {kNoLogin, needsPerson, kVerify},
    {"login needed", needsPerson, kSCCSignIn, kNoLogin},
    {"session_conflict", needsPerson, kVerify},
    {kNoAnswer, waits, "SCC is paused. It will resume when the connection is available."},
    {"was interrupted", waits, "SCC is paused. It will resume by itself.", kNoAnswer},
    {"browser in use", waits, "The research browser is in use. SCC will resume when it is free.", kNoAnswer},
    {"site away", waits, "SCC Online does not answer. The search will resume when it does.", kNoAnswer},
    {"service silent", waits, kServiceAway, kNoAnswer},
    {"service away", waits, kServiceAway, kNoPlanYet},
    {kNoPlanYet, waits, "The searches are still being prepared. SCC will start them by itself."},
    {"insufficient_credits", isRefused, "SCC could not start. Check your account balance and try again."},
    {"scc_price_changed", isRefused, "The SCC Online settings changed. Please retry the search."},
    {"ask_not_eligible", isRefused, "This question is no longer eligible for a parallel search."},
    {"billing_unavailable", isRefused,
     "SCC could not start. Resume this run when account billing is available."},
    {"planning_failed", hasNoPlan, kNoPlan},
    {"planning_timeout", hasNoPlan, kNoPlan},
    {"invalid_plan", hasNoPlan, kNoPlan},
    {"parser_changed", canSkip, kSkippable},
    {"automation_failed", canSkip, kSkippable},
    {"search interrupted", canSkip,
     "This search was interrupted in the research browser. Resume to search again, or skip it.",
     "automation_failed"},
    {"searches_skipped", beginsAnew,
     "Nothing was found, but not every search was carried out. Resume to search again."},
    {"storage_failed", canResume, "SCC content could not be saved. Check available storage and resume.",
     "storage_failed", "storage_failed"},
    {"cancelled", isCancelled, "SCC search stopped.", "cancelled", "cancelled",
     " Completed paragraphs are kept."},
});
// The code defaults to the name, so both are empty here. Whoever needs the unknown reason must
// keep it themselves.
constexpr SCCRunCause kOther{.then = canResume,
                             .text = "SCC could not finish.",
                             .kept = " Completed searches are kept; resume to continue."};

}  // namespace

const SCCRunCause& SCCRunCause::named(std::string_view name) {
  // Only names are compared. "site away" has the code "network_error", and looking up that code
  // gives the row about the connection, not the one about the site. A cause kept by its code alone
  // thus loses its finer meaning.
  const auto* cause = std::ranges::find(kCauses, name, &SCCRunCause::name);
  return cause == kCauses.end() ? kOther : *cause;
}

// Five of the eight outcomes end as failed, among them canSkip and canResume. A failed status
// alone therefore does not mean that the run is over.
SCCRunRecord::Status SCCRunCause::status() const {
  using enum SCCRunRecord::Status;
  if (then == Then::waits) return paused;
  if (then == Then::needsPerson) return needsConnection;
  return then == Then::isCancelled ? cancelled : failed;
}

// The kept part brings its own leading space, so it can be appended as it is. With nothing carried
// out, the text stands alone.
std::string SCCRunCause::textAfter(std::size_t carriedOut) const {
  return std::string(text).append(carriedOut > 0 ? kept : "");
}

}  // namespace velmor
