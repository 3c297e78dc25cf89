/*
 * Drives the keyword search on the site by sending messages to the page script through
 * `with_.pages`. `showResults` has to come first: it clears old warnings, runs the search and
 * removes leftover filters. `extractResults` then narrows, sorts, loads and reads the list on the
 * page. Between calls, `filters_` remembers per owner which filters the program has put on, so
 * that they can be replaced or taken off later.
 */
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
  // In a search by the person the warnings do not end the work.
  if (isAutonomous(options) && !textsAt(reply, "warnings").empty()) {
    throw SCCExecutionFailure(SCCExecutionFailure::Kind::parserChanged);
  }
}

}  // namespace

Task<Json> SCCSearch::searchOverview(Json request, SCCHolder holder) {
  co_await showResults(std::move(request), holder);
  co_return co_await with_.pages.send("SCC_READ_SEARCH_OVERVIEW", Json::object(), holder);
}

Task<> SCCSearch::showResults(Json request, SCCHolder holder) {
  request = SCCRequest::searchPayload(request);
  // Cleared here and not in `readResults`, because the record is to carry the remarks on the
  // search as well as those on the reading.
  with_.pages.forgetWarnings();
  with_.window.say("Searching SCC…");
  co_await with_.pages.navigate(scc_pages::kSearch, holder);
  requireHonoured(request,
                  co_await with_.pages.send("SCC_RUN_KEYWORD_SEARCH", {{"request", request}}, holder));
  co_await with_.pages.until([this] { return with_.pages.isResultsPageReady(); }, holder);
  co_await with_.pages.send("SCC_WAIT_FOR_FACET_TREE", Json::object(), holder);
  // Leftover filters come off before the search within the results, so that it does not work on a
  // list narrowed by an earlier search.
  co_await takeFiltersOff(holder);
  const auto& terms = textsAt(request, "searchWithin");
  if (!terms.empty())
    co_await with_.pages.sendAcross("SCC_SEARCH_WITHIN_RESULTS", {{"terms", terms}}, holder);
}

Task<Json> SCCSearch::readFacets(SCCHolder holder) {
  co_return co_await with_.pages.send("SCC_READ_FACETS", Json::object(), holder);
}

Task<Json> SCCSearch::extractResults(Json options, SCCHolder holder, SCCRunBrowser::Progress progress) {
  // `outcome` holds back a failure until `value()` below, so a run takes its filters off even when
  // the reading failed.
  auto found = co_await outcome(readResults(options, holder, std::move(progress)));
  if (isAutonomous(options)) co_await takeFiltersOff(holder);
  co_return std::move(found).value();
}

Task<Json> SCCSearch::filterResults(Json paths, SCCHolder holder) {
  auto& filters = filters_.try_emplace(holder.account.ownerId, Json::array()).first->second;
  // The message copies the filters before the loop adds to them. With A on and B wanted, it says
  // that B is to be applied and A is on, while `filters` holds A and B until the reply. If the
  // call fails, both stay noted, and a later removal covers both.
  const Json message{{"facetPaths", paths}, {"applied", filters}};
  // They are on as well if nobody waits for the answer any more.
  for (auto& path : paths) filters.push_back(std::move(path));
  auto reply = co_await with_.pages.sendAcross("SCC_APPLY_FACETS", message, holder);
  // The reply has the last word on what is on; without "applied" in it, nothing counts as on.
  filters = reply.value("applied", Json::array());
  co_return reply;
}

/// A site can keep them for later searches, also the person's own. Nothing that was found depends on it.
Task<> SCCSearch::takeFiltersOff(SCCHolder holder) {
  co_await stopIfCancelled();
  const auto filters = filters_.find(holder.account.ownerId);
  if (filters == filters_.end() || filters->second.empty()) co_return;
  // An empty list asks for no filters at all. A failure is dropped here, which would also hide a
  // cancellation or a change of holder, hence the two checks that follow.
  co_await outcome(filterResults(Json::array(), holder));
  co_await stopIfCancelled();
  with_.pages.ensureCurrent(holder);
}

Task<Json> SCCSearch::readResults(Json options, SCCHolder holder, SCCRunBrowser::Progress progress) {
  co_await narrowResults(options, holder);
  std::optional<Part<>> watching;
  if (progress) {
    // This report is awaited before the watching starts, so "reading" arrives ahead of any counts.
    co_await progress({{"stage", "reading"}, {"totalSources", 0}});
    watching.emplace([this, holder, progress]() -> Task<> { co_await watchProgress(holder, progress); });
  }
  auto record = co_await with_.pages.send("SCC_EXTRACT_RESULTS", options, holder);

  const auto& remarks = with_.pages.warnings();
  record["source"] = "scc";
  record["capturedAt"] = isoText(with_.clock.date());
  // The set drops repeated remarks and sorts them: "b", "a", "b" become "a", "b".
  record["warnings"] = std::set<std::string>(remarks.begin(), remarks.end());
  co_return record;
}

Task<> SCCSearch::narrowResults(Json options, SCCHolder holder) {
  const auto paths = options.find("facetPaths");
  if (paths != options.end() && paths->is_array() && !paths->empty()) {
    requireHonoured(options, co_await filterResults(*paths, holder));
  }
  // The site remembers the order of an earlier search, which only a run must not inherit.
  const auto order = optionalText(options, "sortOrder");
  if (order && (order != "relevance" || isAutonomous(options))) {
    requireHonoured(options,
                    co_await with_.pages.sendAcross("SCC_APPLY_SORT", {{"sortOrder", *order}}, holder));
  }
  const auto most = options.value("maxResults", Json(kUsualResults));
  // Comes after the filters and the order, so that the number applies to the list as it will be
  // read.
  co_await with_.pages.sendAcross("SCC_LOAD_MORE_RESULTS", {{"maxResults", most}}, holder);
}

/// The page script tells it while it reads the results.
Task<> SCCSearch::watchProgress(SCCHolder holder, SCCRunBrowser::Progress progress) {
  // The loop has no end of its own. It runs under `watching`, which goes when `readResults` does.
  while (true) {
    co_await with_.clock.sleep(kBetweenLooks);
    co_await progress(co_await with_.pages.send("SCC_READ_EXECUTION_PROGRESS", Json::object(), holder));
  }
}

}  // namespace velmor
