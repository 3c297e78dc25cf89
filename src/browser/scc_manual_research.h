#pragma once

#include <string>

#include "browser/scc_workflows.h"
#include "research/scc_capture_store.h"

namespace velmor {

/// Searches that a person starts from the research browser's window. What they find is saved for reading
/// without a network. They throw failures with a text for the person, and `NativeAuthFailure::busy` while a
/// run holds the browser.
class SCCManualResearch {
 public:
  SCCManualResearch(const SCCWorkflow& with, SCCWorkflows& site, SCCCaptureStore& captures)
      : with_(with), site_(site), captures_(captures) {}

  /// `options` are those of `SCCSearchOptions`.
  Task<> search(std::string query, Json options, OfflineAccount account);
  Task<> findCitation(std::string citation, OfflineAccount account);

  /// The filters of the results that are shown; none anywhere else.
  Task<Json> facets(OfflineAccount account);
  /// Applies the options to the results that are shown, and saves those. They keep the words that were
  /// searched for; `query` is for results that the person has found on the site itself. Searches anew where
  /// the options ask for more than other filters or another order, or for no filter any more.
  Task<> saveFilteredResults(std::string query, Json options, OfflineAccount account);

 private:
  Task<> takeFiltersOff(SCCTabs::Tab tab, SCCHolder holder);
  Task<Json> read(Json request, SCCHolder holder);
  Task<> save(Json found, std::string title, SCCHolder holder);

  SCCWorkflow with_;
  SCCWorkflows& site_;
  SCCCaptureStore& captures_;
};

}  // namespace velmor
