#pragma once

#include <filesystem>
#include <string>
#include <utility>

#include "browser/scc_workflow.h"
#include "platform/transit_file.h"
#include "research/scc_capture_store.h"

namespace velmor {

/// Saves the PDF that a person has the research site make.
class SCCPdfSaving {
 public:
  SCCPdfSaving(const SCCWorkflow& with, SCCCaptureStore& captures, std::filesystem::path transitFolder)
      : with_(with), captures_(captures), transitFolder_(std::move(transitFolder)) {}

  /// Waits up to five minutes for the PDF of the judgement that is shown. `citation` is its title, if there
  /// is one. Throws `DesktopFailure` or `OfflineError` with a text for the person.
  Task<> save(std::string citation, OfflineAccount account);

 private:
  Task<TransitFile> fetch(SCCTabs::Tab tab, SCCHolder holder);
  Task<> trigger(std::shared_ptr<SCCPdfRequest> pdf, SCCHolder holder);

  SCCWorkflow with_;
  SCCCaptureStore& captures_;
  std::filesystem::path transitFolder_;
};

}  // namespace velmor
