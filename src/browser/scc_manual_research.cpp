#include "browser/scc_manual_research.h"

#include <utility>

#include "browser/scc_operations.h"
#include "core/identifiers.h"
#include "research/capture_record.h"
#include "research/record_fields.h"
#include "research/search_request.h"

namespace velmor {
namespace {

bool isFlag(const Json& found, const char* key, bool value) { return optionalFlag(found, key) == value; }
bool hasWarnings(const Json& found) { return !textsAt(found, "warnings").empty(); }

bool sorts(const Json& options) {
  return optionalText(options, "sortOrder").value_or("relevance") != "relevance";
}

std::string outcomeOf(const Json& found) {
  if (isFlag(found, "found", false)) return "SCC found no matching citation.";
  if (isFlag(found, "truncated", true)) {
    return "Saved for offline reading. This capture is limited to 30,000 characters or 400 paragraphs.";
  }
  if (hasWarnings(found)) {
    return "Saved for offline reading. Some SCC options need attention; see the saved capture.";
  }
  return "Saved results for offline reading";
}

}  // namespace

Task<> SCCManualResearch::search(std::string query, Json options, OfflineAccount account) {
  const SCCManualHold manual(with_.state, account);
  with_.window.show(account, true);
  co_await site_.signIn.ensureSignedIn(manual.holder());
  options["query"] = query;
  isSorted_ = sorts(options);
  const auto found = co_await site_.signIn.signedIn<Json>(manual.holder(), [&]() -> Task<Json> {
    co_return co_await site_.search.search(options, manual.holder());
  });
  co_await save(found, std::move(query), manual.holder());
  with_.window.say(outcomeOf(found));
}

Task<> SCCManualResearch::findCitation(std::string citation, OfflineAccount account) {
  const SCCManualHold manual(with_.state, account);
  with_.window.show(account, true);
  co_await site_.signIn.ensureSignedIn(manual.holder());
  with_.window.say("Looking up the SCC citation…");
  const auto found = co_await site_.signIn.signedIn<Json>(manual.holder(), [&]() -> Task<Json> {
    co_await site_.citations.find(citation, manual.holder());
    // Without a window for it, the page itself says that there is nothing.
    co_return co_await with_.pages.send("SCC_READ_CITATION_RESULT", Json::object(), manual.holder());
  });
  co_await save(found, std::move(citation), manual.holder());
  with_.window.say(outcomeOf(found));
}

Task<Json> SCCManualResearch::facets(OfflineAccount account) {
  if (!with_.pages.isResultsPageReady()) co_return Json::array();
  const SCCManualHold manual(with_.state, account);
  const auto reply = co_await outcome(with_.pages.send("SCC_READ_FACETS", Json::object(), manual.holder()));
  with_.pages.ensureCurrent(manual.holder());
  co_return reply.succeeded() ? objectsAt(reply.value(), "facets") : Json::array();
}

Task<> SCCManualResearch::saveFilteredResults(std::string query, Json options, OfflineAccount account) {
  const SCCManualHold manual(with_.state, account);
  with_.pages.forgetWarnings();
  options["query"] = query;
  const auto request = SCCRequest::searchPayload(options);
  // Without filters the extraction leaves those of the last time on, and for relevance the order.
  if (request["facetPaths"].empty()) {
    co_await with_.pages.send("SCC_APPLY_FACETS", {{"facetPaths", Json::array()}}, manual.holder());
  }
  if (isSorted_ && !sorts(request)) {
    co_await with_.pages.send("SCC_APPLY_SORT", {{"sortOrder", "relevance"}}, manual.holder());
  }
  isSorted_ = sorts(request);
  const auto found = co_await site_.search.extractResults(request, manual.holder());
  co_await save(found, std::move(query), manual.holder());
  with_.window.say(hasWarnings(found)
                       ? "Filtered results saved. Some SCC options need attention; see the saved capture."
                       : "Filtered results saved for offline reading");
}

Task<> SCCManualResearch::save(Json found, std::string title, SCCHolder holder) {
  with_.pages.ensureCurrent(holder);
  const auto surface = found.contains("items") ? std::optional(captures::kResultsSurface) : std::nullopt;
  co_await captures_.saveAutomationCapture({std::move(found), std::move(title)}, newUuid(), surface,
                                           holder.account);
}

}  // namespace velmor
