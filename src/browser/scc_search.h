#pragma once

#include <map>
#include <string>

#include "browser/scc_run_browser.h"
#include "browser/scc_workflow.h"

namespace velmor {

/// The keyword search of the research site, for whoever holds the browser. Requests and options are those of
/// `SCCRequest::searchPayload`. With `autonomous` true in them nothing may be amiss: a remark of the page
/// script on the search, a filter or the order ends as `SCCExecutionFailure::parserChanged`.
class SCCSearch {
 public:
  explicit SCCSearch(const SCCWorkflow& with) : with_(with) {}

  /// Leads to the results. Throws `DesktopFailure::invalidInput` when there is nothing to search for.
  Task<> showResults(Json request, SCCHolder holder);
  /// The same; see `SCCRunBrowser`.
  Task<Json> searchOverview(Json request, SCCHolder holder);

  /// See `SCCRunBrowser`.
  Task<Json> readFacets(SCCHolder holder);
  /// Filters, sorts and reads the results that are shown. Returns what was found, for keeping: what the page
  /// script read, with `source`, `capturedAt` and all `warnings` since the search began.
  Task<Json> extractResults(Json options, SCCHolder holder, SCCRunBrowser::Progress progress = {});
  /// Narrows the results that are shown to these filters, in place of those that the program has put on
  /// before, but not of those that the person has. Returns what the page script says. Fails as `SCCPages`
  /// does.
  Task<Json> filterResults(Json paths, SCCHolder holder);

 private:
  Task<> takeFiltersOff(SCCHolder holder);
  Task<Json> readResults(Json options, SCCHolder holder, SCCRunBrowser::Progress progress);
  Task<> narrowResults(Json options, SCCHolder holder);
  Task<> watchProgress(SCCHolder holder, SCCRunBrowser::Progress progress);

  SCCWorkflow with_;
  /// What the program has put on and not taken off yet, for each person.
  std::map<std::string, Json> filters_;
};

}  // namespace velmor
