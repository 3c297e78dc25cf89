#include "browser/scc_search.h"

#include <optional>
#include <set>
#include <string>
#include <utility>

#include "browser/scc_site_pages.h"
#include "core/dates.h"
#include "research/facet_paths.h"
#include "research/record_fields.h"
#include "research/search_request.h"

namespace velmor {
namespace {

constexpr std::chrono::milliseconds kBetweenLooks{500};
constexpr int kUsualResults = 40;

bool isAutonomous(const Json& options) { return optionalFlag(options, "autonomous") == true; }

/// A run works with nobody looking: findings that are not what it asked for would go unnoticed.
void requireHonoured(const Json& options, const Json& reply) {
  if (isAutonomous(options) && !textsAt(reply, "warnings").empty()) {
    throw SCCExecutionFailure(SCCExecutionFailure::Kind::parserChanged);
  }
}

}  // namespace

Task<Json> SCCSearch::search(Json request, SCCRun run) {
  const auto payload = SCCRequest::searchPayload(request);
  co_await showResults(payload, run);
  co_return co_await extractResults(payload, run);
}

Task<Json> SCCSearch::searchOverview(Json request, SCCRun run) {
  co_await showResults(SCCRequest::searchPayload(request), run);
  co_return co_await with_.pages.send("SCC_READ_SEARCH_OVERVIEW", Json::object(), run);
}

Task<> SCCSearch::showResults(Json request, SCCRun run) {
  with_.state.workflowWarnings.clear();
  with_.window.say("Searching SCC…");
  co_await with_.pages.navigate(scc_pages::kSearch, run);
  requireHonoured(request, co_await with_.pages.send("SCC_RUN_KEYWORD_SEARCH", {{"request", request}}, run));
  co_await with_.pages.until([this] { return with_.pages.isResultsPageReady(); }, run);
  co_await with_.pages.send("SCC_WAIT_FOR_FACET_TREE", Json::object(), run);
  const auto& terms = textsAt(request, "searchWithin");
  if (!terms.empty()) co_await with_.pages.send("SCC_SEARCH_WITHIN_RESULTS", {{"terms", terms}}, run);
}

Task<Json> SCCSearch::readFacets(SCCRun run) {
  co_return co_await with_.pages.send("SCC_READ_FACETS", Json::object(), run);
}

Task<Json> SCCSearch::extractResults(Json options, SCCRun run, SCCRunBrowser::Progress progress) {
  co_await narrowResults(options, run);
  std::optional<Part<>> watching;
  if (progress) {
    co_await progress({{"stage", "reading"}, {"totalSources", 0}});
    watching.emplace([this, run, progress]() -> Task<> { co_await watchProgress(run, progress); });
  }
  auto record = co_await with_.pages.send("SCC_EXTRACT_RESULTS", options, run);

  const auto& remarks = with_.state.workflowWarnings;
  record["source"] = "scc";
  record["capturedAt"] = isoText(with_.clock.date());
  record["warnings"] = std::set<std::string>(remarks.begin(), remarks.end());
  co_return record;
}

Task<> SCCSearch::narrowResults(Json options, SCCRun run) {
  const auto paths = options.find("facetPaths");
  if (paths != options.end() && paths->is_array() && !paths->empty()) {
    requireHonoured(options, co_await with_.pages.send("SCC_APPLY_FACETS", {{"facetPaths", *paths}}, run));
  }
  // The site remembers the order of an earlier search, which only a run must not inherit.
  const auto order = optionalText(options, "sortOrder");
  if (order && (order != "relevance" || isAutonomous(options))) {
    requireHonoured(options, co_await with_.pages.send("SCC_APPLY_SORT", {{"sortOrder", *order}}, run));
  }
  const auto most = options.value("maxResults", Json(kUsualResults));
  co_await with_.pages.send("SCC_LOAD_MORE_RESULTS", {{"maxResults", most}}, run);
}

/// The page script tells it while it reads the results.
Task<> SCCSearch::watchProgress(SCCRun run, SCCRunBrowser::Progress progress) {
  while (true) {
    co_await with_.clock.sleep(kBetweenLooks);
    co_await progress(co_await with_.pages.send("SCC_READ_EXECUTION_PROGRESS", Json::object(), run));
  }
}

}  // namespace velmor
