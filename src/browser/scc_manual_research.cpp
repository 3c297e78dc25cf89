#include "browser/scc_manual_research.h"

#include <utility>

#include "browser/scc_operations.h"
#include "core/desktop_failure.h"
#include "core/identifiers.h"
#include "core/text.h"
#include "research/capture_record.h"
#include "research/record_fields.h"
#include "research/search_request.h"

namespace velmor {
namespace {

/// In place of the words that a person searched for on the site itself: the site doesn't tell them.
constexpr auto kUnknownWords = "SCC results";

bool isFlag(const Json& found, const char* key, bool value) { return optionalFlag(found, key) == value; }
bool hasWarnings(const Json& found) { return !textsAt(found, "warnings").empty(); }

/// Not every request of a tab has an order.
bool sorts(const Json& request) {
  return optionalText(request, "sortOrder").value_or("relevance") != "relevance";
}

/// Of a request, or null.
bool filters(const Json& request) { return request.contains("facetPaths") && !request["facetPaths"].empty(); }

void requireWords(const std::string& typed) {
  if (trimmed(typed).empty()) throw DesktopFailure::manual("Type your words or a citation above first.");
}

/// "All words" is also what the options say if nobody has chosen a mode: the operators among the words
/// decide.
Json requestFor(const std::string& query, Json options) {
  requireWords(query);
  options["query"] = query;
  if (optionalText(options, "searchMode") == "allWords") options.erase("searchMode");
  return SCCRequest::searchPayload(options);
}

/// What the results that are there can't be given later.
Json essenceOf(const Json& request) {
  const auto get = [&](const char* key) { return request.value(key, Json()); };
  return Json::array({get("searchMode"), optionalFlag(request, "includeSynonyms").value_or(false),
                      get("yearFrom"), get("yearTo"), get("searchWithin")});
}

bool hasOptions(const Json& request) {
  return filters(request) || essenceOf(request) != essenceOf(requestFor(request["query"], Json::object()));
}

/// Of a search.
bool hasNoResults(const Json& found) {
  const auto items = found.find("items");
  return items != found.end() && items->empty();
}

std::string foundNothing(const std::string& search, const Json& found) {
  return search + " found no matching judgement" +
         (isFlag(found, "withOptions", true) ? " with the options that you chose." : ".");
}

std::string outcomeOf(const Json& found) {
  // The site may know an article by it, or have failed to look it up.
  if (isFlag(found, "found", false)) return "SCC opened no judgement for this citation. See the page below.";
  if (isFlag(found, "truncated", true)) {
    return "Saved for offline reading. This capture is limited to 30,000 characters or 400 paragraphs.";
  }
  if (hasWarnings(found)) {
    return "Saved for offline reading. Some SCC options need attention; see the saved capture.";
  }
  if (isFlag(found, "withOptions", true)) {
    return "Saved results for offline reading, found with the options that you chose";
  }
  return "Saved results for offline reading";
}

/// Tells the saved captures apart in their list.
std::optional<std::string> surfaceOf(const Json& found) {
  if (found.contains("items")) return captures::kResultsSurface;
  if (isFlag(found, "found", false)) return captures::kNotFoundSurface;
  return std::nullopt;
}

}  // namespace

Task<> SCCManualResearch::search(std::string query, Json options, OfflineAccount account) {
  const auto request = requestFor(query, std::move(options));
  const SCCManualHold manual(with_.state, account);
  with_.window.show(account, true);
  co_await site_.signIn.ensureSignedIn(manual.holder());
  const auto found = co_await site_.signIn.signedIn<Json>(manual.holder(), [&]() -> Task<Json> {
    co_await site_.search.showResults(request, manual.holder());
    with_.state.tabs.active()->search = request;
    co_return co_await read(request, manual.holder());
  });
  co_await save(found, query, manual.holder());
  if (hasNoResults(found)) {
    // The person may come back when the field holds the next words, and those may well be found.
    with_.window.say(foundNothing("Your search for “" + query + "”", found));
  } else {
    with_.window.sayOf(query, outcomeOf(found));
  }
}

Task<> SCCManualResearch::findCitation(std::string citation, OfflineAccount account) {
  requireWords(citation);
  const SCCManualHold manual(with_.state, account);
  with_.window.show(account, true);
  co_await site_.signIn.ensureSignedIn(manual.holder());
  with_.window.say("Looking up the SCC citation…");
  const auto found = co_await site_.signIn.signedIn<Json>(manual.holder(), [&]() -> Task<Json> {
    co_await site_.citations.find(citation, manual.holder());
    // Without a window for it, the page itself says that there is nothing.
    co_return co_await with_.pages.send("SCC_READ_CITATION_RESULT", Json::object(), manual.holder());
  });
  co_await save(found, citation, manual.holder());
  with_.window.sayOf(citation, outcomeOf(found));
}

Task<Json> SCCManualResearch::facets(OfflineAccount account) {
  if (!with_.pages.isResultsPageReady()) co_return Json::array();
  const SCCManualHold manual(with_.state, account);
  const auto reply = co_await outcome(with_.pages.send("SCC_READ_FACETS", Json::object(), manual.holder()));
  with_.pages.ensureCurrent(manual.holder());
  co_return reply.succeeded() ? objectsAt(reply.value(), "facets") : Json::array();
}

Task<> SCCManualResearch::saveFilteredResults(std::string query, Json options, OfflineAccount account) {
  const auto tab = with_.state.tabs.active();
  const Json shown = tab ? tab->search : Json();
  // The site may have taken the results away meanwhile.
  const bool areThere = with_.pages.isResultsPageReady();
  const bool areOurs = optionalText(shown, "query").value_or(kUnknownWords) != kUnknownWords;
  const auto before = areOurs ? shown : requestFor(areThere ? kUnknownWords : query, Json::object());
  query = before["query"].get<std::string>();
  const auto request = requestFor(query, options);
  // Filters can be exchanged, but only a new search is sure to be without any.
  const bool losesFilters = filters(shown) && !filters(request);
  if (!areThere || (areOurs && losesFilters) || essenceOf(request) != essenceOf(before)) {
    if (areThere && !areOurs) {
      throw DesktopFailure::manual("To search with these options, type your words above, then press Search.");
    }
    co_return co_await search(std::move(query), std::move(options), account);
  }

  const SCCManualHold manual(with_.state, account);
  with_.pages.forgetWarnings();
  with_.window.say("Filtering the SCC results…");
  if (losesFilters) co_await takeFiltersOff(tab, manual.holder());
  // For relevance the extraction leaves the order of the last time on.
  if ((!areOurs || sorts(before)) && !sorts(request)) {
    co_await with_.pages.sendAcross("SCC_APPLY_SORT", {{"sortOrder", "relevance"}}, manual.holder());
  }
  tab->search = request;
  const auto found = co_await read(request, manual.holder());
  co_await save(found, query, manual.holder());
  with_.window.sayOf(query,
                     hasNoResults(found) ? foundNothing("SCC", found)
                     : hasWarnings(found)
                         ? "Filtered results saved. Some SCC options need attention; see the saved capture."
                         : "Filtered results saved for offline reading");
}

/// For results whose words only the site knows. Not every page script can do it.
Task<> SCCManualResearch::takeFiltersOff(SCCTabs::Tab tab, SCCHolder holder) {
  const auto reply = co_await outcome(site_.search.filterResults(Json::array(), holder));
  with_.pages.ensureCurrent(holder);
  // Next time they are off.
  tab->search = nullptr;
  if (!reply.succeeded()) {
    throw DesktopFailure::manual("Take the filters off on the page below, then apply your options again.");
  }
}

/// The options stay for later searches, and may be forgotten by then: the record tells that there were some.
Task<Json> SCCManualResearch::read(Json request, SCCHolder holder) {
  auto found = co_await site_.search.extractResults(request, holder);
  if (hasOptions(request)) found["withOptions"] = true;
  co_return found;
}

Task<> SCCManualResearch::save(Json found, std::string title, SCCHolder holder) {
  with_.pages.ensureCurrent(holder);
  const auto surface = surfaceOf(found);
  co_await captures_.saveAutomationCapture({std::move(found), std::move(title)}, newUuid(), surface,
                                           holder.account);
}

}  // namespace velmor
