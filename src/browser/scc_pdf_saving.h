#pragma once

#include <filesystem>
#include <string>

#include "browser/scc_pages.h"
#include "browser/scc_workflow_window.h"
#include "platform/transit_file.h"
#include "research/scc_capture_store.h"

namespace velmor {

/// Saves the PDF that a person has the research site make.
class SCCPdfSaving {
 public:
  struct Collaborators {
    SCCBrowserState& state;
    SCCPages& pages;
    SCCWorkflowWindow& window;
    SCCCaptureStore& captures;
    /// For PDFs on their way.
    std::filesystem::path transitFolder;
    Clock& clock;
  };
  explicit SCCPdfSaving(Collaborators with) : with_(std::move(with)) {}

  /// Waits up to five minutes for the PDF of the judgement that is shown. `citation` is its title, if there
  /// is one. Throws `DesktopFailure` or `OfflineError` with a text for the person.
  Task<> save(std::string citation, OfflineAccount account);

 private:
  Task<TransitFile> fetch(SCCTabs::Tab tab, SCCHolder holder);
  Task<> trigger(std::shared_ptr<SCCPdfRequest> pdf, SCCHolder holder);

  Collaborators with_;
};

}  // namespace velmor
