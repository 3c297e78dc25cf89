#pragma once

#include <filesystem>
#include <memory>
#include <utility>

#include "browser/scc_pdf_request.h"
#include "browser/scc_workflow.h"
#include "platform/transit_file.h"
#include "research/scc_capture_store.h"

namespace velmor {

/// Saves the PDF that a person has the research site make.
class SCCPdfSaving {
 public:
  SCCPdfSaving(const SCCWorkflow& with, SCCCaptureStore& captures, std::filesystem::path transitFolder)
      : with_(with), captures_(captures), transitFolder_(std::move(transitFolder)) {}

  /// Waits up to five minutes for the PDF of the judgement that is shown, and names it by the citation that
  /// stands where it came from. Throws `DesktopFailure` or `OfflineError` with a text for the person.
  Task<> save(OfflineAccount account);

 private:
  Task<TransitFile> fetch(std::shared_ptr<SCCPdfRequest> pdf, SCCHolder holder);
  Task<> trigger(std::shared_ptr<SCCPdfRequest> pdf, SCCHolder holder);

  SCCWorkflow with_;
  SCCCaptureStore& captures_;
  std::filesystem::path transitFolder_;
};

}  // namespace velmor
