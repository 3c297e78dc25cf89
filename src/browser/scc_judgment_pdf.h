#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "browser/scc_pdf_request.h"
#include "browser/scc_workflow.h"
#include "platform/transit_file.h"

namespace velmor {

/// For whoever saves the PDF of a finding, when none comes.
inline constexpr auto kFindingHasNoPDF = "SCC did not finish the download. Your findings are still saved.";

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
  Task<Download> providerPDF(Json source, SCCHolder holder);

 private:
  using Request = std::shared_ptr<SCCPdfRequest>;

  Task<TransitFile> receive(Request request, Json source, SCCHolder holder);
  Task<> print(Request request, Json source, SCCHolder holder);
  Task<> openViewer(Request request, Json source, SCCHolder holder, int popupCount);
  Task<> confirm(Request request, Json source, SCCHolder holder);
  Task<> watchPrinting(Request request, SCCHolder holder);
  void handOver(const std::string& hint, const SCCHolder& holder);

  SCCWorkflow with_;
  std::filesystem::path transitFolder_;
};

}  // namespace velmor
