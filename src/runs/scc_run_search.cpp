#include "runs/scc_run_search.h"

#include <algorithm>
#include <utility>

#include "core/worker.h"
#include "research/capture_record.h"
#include "research/facet_paths.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

/// Of the time that a search takes.
constexpr std::chrono::seconds kStep{1};
constexpr auto kNoMatches = "had no matches in your selected sources.";
constexpr auto kTooMuch = "found more than can be saved. Its first judgements were kept.";

Json planTerms(const Json& groups) {
  Json terms = Json::array();
  for (const Json& group : groups) {
    for (const Json& term : textsAt(group, "terms")) terms.push_back(term);
  }
  return terms;
}

/// What the research site is asked for: the query's own settings over those that all searches share.
Json requestFor(const Json& plan, std::size_t position) {
  Json request = objectAt(plan, "shared");
  if (request.is_null()) request = Json::object();
  request.update(objectsAt(plan, "queries").at(position));
  request["autonomous"] = true;
  request["positiveTerms"] = planTerms(objectsAt(objectAt(plan, "relevance"), "groups"));
  request["facetPaths"] = Json::array();
  return request;
}

/// Leaves out the last matches if they are longer than this together, and says so.
void shorten(Json& found, std::size_t longest, const std::string& warning) {
  auto& matches = found["matches"].get_ref<Json::array_t&>();
  const auto isTooMuch = [&longest](const Json& match) {
    const auto length = match.dump().size();
    if (length > longest) return true;
    longest -= length;
    return false;
  };
  const auto first = std::ranges::find_if(matches, isTooMuch);
  if (first == matches.end()) return;
  matches.erase(first, matches.end());
  found["warnings"].push_back(warning);
}

/// What the page script found, in the form that runs keep. Heavy: call it on a worker.
Json foundBy(const std::string& queryID, Json reply, std::size_t longest, const std::string& tooMuch) {
  if (optionalInteger(reply, "identity_version") != 1) {
    throw SCCExecutionFailure(SCCExecutionFailure::Kind::parserChanged);
  }
  Json found = {
      {"queryId", queryID}, {"identity_version", 1}, {"matches", Json::array()}, {"warnings", Json::array()}};
  // Taken over, never copied: matches can be megabytes.
  if (objectsAt(objectAt(reply, "resultConsolidation"), "matches").is_array()) {
    found["matches"] = std::move(reply["resultConsolidation"]["matches"]);
  }
  if (textsAt(reply, "warnings").is_array()) found["warnings"] = std::move(reply["warnings"]);
  shorten(found, longest, tooMuch);
  return found;
}

}  // namespace

Task<> SCCRunSearch::search(std::string runID, SCCHolder holder) {
  const SCCRunRecord& begun = with_.store.require(runID);
  const Planned planned{runID, begun.currentQueryID().value(), begun.results().size(), begun.plan(), holder};
  const auto count = begun.queries().size();
  const auto tooMuch = begun.ofCurrentSearch(kTooMuch);
  left_ = kLimit;
  read_ = 0;
  const Part<> limit([this, runID, query = planned.queryID, account = holder.account]() -> Task<> {
    // Counted only while the computer is awake: nothing announces some sleeps.
    for (; left_ > left_.zero(); left_ -= kStep) co_await with_.clock.sleep(kStep);
    co_await outcome(with_.skips.skip(runID, query, SCCRunSkips::Reason::timeout, account));
  });
  co_await outcome(
      with_.messages.reportProgress(runID, "searching", planned.position, count, holder.account));
  co_await stopIfCancelled();
  // A record that grows too long could never be saved again. Each search has its share, and one is left.
  const auto share = captures::kLongestDocument / (count + 1);
  Json reply = co_await results(planned);
  Json found = co_await onWorker([&] { return foundBy(planned.queryID, std::move(reply), share, tooMuch); });
  co_await stopIfCancelled();

  SCCRunRecord& record = with_.store.require(runID);
  // The person's wish counts, even if the results have just come.
  if (record.skipWish() == planned.queryID) throw Cancelled();
  record.endSearch(SCCRunRecord::result(std::move(found)));
  co_await with_.store.persist(runID, holder.account);
}

Task<Json> SCCRunSearch::results(Planned planned) {
  Json request = requestFor(planned.plan, planned.position);
  try {
    const Json overview = co_await with_.browser.searchOverview(request, planned.holder);
    if (optionalFlag(overview, "noResults") != true) {
      const Json facets = co_await with_.browser.readFacets(planned.holder);
      request["facetPaths"] =
          SCCRunPolicy::facetPaths(objectAt(planned.plan, "constraints"), objectsAt(facets, "facets"));
    }
    auto progress = [this, planned](Json snapshot) -> Task<> {
      co_await applySourceProgress(planned, std::move(snapshot));
    };
    co_return co_await with_.browser.extractResults(std::move(request), planned.holder, std::move(progress));
  } catch (const SCCExecutionFailure& failure) {
    if (failure.kind() != SCCExecutionFailure::Kind::noMatchingSources) throw;
  }
  co_return Json{{"identity_version", 1},
                 {"warnings", {with_.store.require(planned.runID).ofCurrentSearch(kNoMatches)}}};
}

/// Shows how many results are read, as long as this search runs.
Task<> SCCRunSearch::applySourceProgress(Planned planned, Json snapshot) {
  with_.accounts.ensureCurrent(planned.holder.account);
  SCCRunRecord* record = with_.store.find(planned.runID);
  if (record == nullptr || !with_.activity.isExecuting(planned.runID) ||
      !record->isSearching(planned.queryID)) {
    co_return;
  }
  const auto read = optionalInteger(snapshot, "completedSources").value_or(0);
  if (read > read_) left_ = kLimit;
  read_ = read;
  if (record->showSources(snapshot)) co_await with_.store.persist(planned.runID, planned.holder.account);
}

}  // namespace velmor
