/*
 * Turns the JSON summary of a run, and the number of waiting runs, into the texts that a window
 * shows. The stage and the counts come from `progress`, while the status and the error of the run
 * can take precedence over them. Nothing is kept between calls, and absent fields fall back to
 * defaults, so a sparse summary still gives a title and a detail.
 */
#include "browser/scc_run_texts.h"

#include <algorithm>
#include <array>
#include <map>
#include <string_view>

#include "core/text.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestTitle = 300;
constexpr auto kResearch = "SCC research";

using Labels = std::map<std::string_view, std::string_view>;

// The status goes before the stage, except while a search is being skipped. Status "partial" at
// stage "saved" gives "Some references are saved"; "completed" has no label here, so the stage
// decides. The view points to a literal and stays valid after the return.
std::string_view labelOf(const std::string& stage, const std::string& status) {
  static const Labels stages = {{"queued", "Waiting in the queue"},
                                {"skipping", "Moving to the next search"},
                                {"planning", "Preparing keyword searches"},
                                {"searching", "Searching SCC"},
                                {"reading", "Reading sources"},
                                {"checking", "Checking references"},
                                {"saving", "Saving on this computer"},
                                {"saved", "References saved on this computer"},
                                {"paused", "SCC is paused"},
                                {"needs_attention", "SCC needs verification"}};
  static const Labels statuses = {{"paused", "SCC is paused"},
                                  {"needs_connection", "SCC needs verification"},
                                  {"partial", "Some references are saved"},
                                  {"failed", "SCC needs attention"},
                                  {"cancelled", "SCC research stopped"}};
  const auto ofStatus = statuses.find(status);
  if (stage != "skipping" && ofStatus != statuses.end()) return ofStatus->second;
  const auto ofStage = stages.find(stage);
  return ofStage == stages.end() ? kResearch : ofStage->second;
}

std::string ofAll(std::int64_t part, std::int64_t all) {
  return std::to_string(part) + " of " + std::to_string(all);
}

}  // namespace

SCCRunTexts sccRunTexts(const Json& summary, int queued) {
  SCCRunTexts shown;
  if (queued > 0) shown.queue = std::to_string(queued) + " queued · Computer Use";
  // The queue text is set before this, so the count shows even when there is no run to tell of.
  if (!summary.is_object()) return shown;

  const Json& progress = objectAt(summary, "progress");
  const auto stage = optionalText(progress, "stage").value_or("queued");
  const auto completed = optionalInteger(progress, "completedQueries").value_or(0);
  const auto total = optionalInteger(progress, "totalQueries").value_or(0);
  shown.title = firstCharacters(optionalText(summary, "query").value_or(kResearch), kLongestTitle);
  const auto status = optionalText(summary, "status").value_or("");
  constexpr std::array kNews = {"needs_connection", "completed", "partial", "failed", "cancelled"};
  shown.isNews = std::ranges::find(kNews, status) != kNews.end();
  const auto problem = optionalText(objectAt(summary, "error"), "message");
  shown.detail = problem == kSCCSignIn ? "Sign in to SCC Online" : labelOf(stage, status);
  // Without a total there is nothing to divide by, and `progress` stays empty rather than 0.
  if (total > 0) {
    // A run that has ended is at no search.
    const bool hasEnded = stage == "saved" || status == "failed" || status == "cancelled";
    // With 2 of 5 completed, a run under way is at "Search 3 of 5" and one that has failed shows
    // "2 of 5 searches complete". The minimum keeps 5 of 5 from becoming "Search 6 of 5".
    shown.detail += hasEnded ? " · " + ofAll(completed, total) + " searches complete"
                             : " · Search " + ofAll(std::min(completed + 1, total), total);
    // The casts come before the division, since whole numbers would give 0 for 2 of 5 instead of
    // 0.4.
    shown.progress = std::clamp(static_cast<double>(completed) / static_cast<double>(total), 0.0, 1.0);
  }
  const auto source = optionalInteger(progress, "currentSource").value_or(0);
  const auto sources = optionalInteger(progress, "totalSources");
  if (stage == "reading" && source > 0 && sources) shown.detail += " · Source " + ofAll(source, *sources);

  const auto runID = optionalText(summary, "id");
  const auto queryID = optionalText(progress, "queryId");
  // `SCCRunQueue::skipSearch` needs both ids, so the skip is offered only when both are known.
  if (optionalFlag(progress, "canSkipSearch").value_or(false) && runID && queryID) {
    shown.skip = {*runID, *queryID};
  }
  // An error message takes the place of the hint to keep working.
  if (problem) {
    shown.remark = *problem;
  } else if (stage == "reading" || stage == "checking" || stage == "saving") {
    shown.remark = "Keep working in Velmor.Law. Closing this view does not stop SCC.";
  }
  return shown;
}

}  // namespace velmor
