#pragma once

#include <filesystem>
#include <optional>

#include "browser/scc_workflow.h"
#include "platform/transit_file.h"

namespace velmor {

/// The PDF of a judgement, which the research site makes in its print view.
class SCCJudgmentPdf {
 public:
  struct Download {
    TransitFile file;
    /// As the site announced them, if it did.
    std::optional<int> pages;
  };

  SCCJudgmentPdf(const SCCWorkflow& with, std::filesystem::path transitFolder)
      : with_(with), transitFolder_(std::move(transitFolder)) {}

  /// Fetches the PDF of the judgement that is shown, which must be this source. Where the site wants the
  /// person, the window comes to the front and the person saves the document there. Afterwards the windows
  /// that the site opened are closed. Throws `DesktopFailure` or `OfflineError` with a text for the person,
  /// after three minutes at the latest.
  Task<Download> providerPDF(Json source, SCCRun run);

 private:
  SCCWorkflow with_;
  std::filesystem::path transitFolder_;
};

}  // namespace velmor
