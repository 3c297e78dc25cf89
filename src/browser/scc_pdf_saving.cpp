#include "browser/scc_pdf_saving.h"

#include "browser/scc_operations.h"
#include "browser/scc_site_pages.h"
#include "core/desktop_failure.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

constexpr std::chrono::minutes kLongestWait{5};
/// The citation of the judgement that a page shows or prints; empty if its script doesn't say.
Task<std::string> citationIn(SCCTabs::Tab tab) {
  const auto reply = co_await outcome(tab->call({{"type", "SCC_READ_CITATION_RESULT"}}));
  co_await stopIfCancelled();
  if (!reply.succeeded()) co_return "";
  const auto citation = optionalText(reply.value(), "citation");
  co_return citation ? *citation
                     : optionalText(objectAt(reply.value(), "sourceIdentity"), "citation").value_or("");
}

}  // namespace

Task<> SCCPdfSaving::save(OfflineAccount account) {
  const auto tab = with_.state.tabs.active();
  // There a judgement can stand in place of the list, but only its own page has a PDF.
  if (isAt(tab, scc_pages::kResults)) {
    throw DesktopFailure::manual("Open the judgement full screen on SCC before saving its PDF.");
  }
  if (!isAt(tab, scc_pages::kJudgement) && !isAt(tab, scc_pages::kPrintView)) {
    throw DesktopFailure::manual("Open a citation document before saving its PDF.");
  }
  if (isAt(tab, scc_pages::kJudgement)) with_.state.tabs.makeRoom();
  // Not every page script can tell later on what the print view shows.
  const auto title = tab->title();
  const SCCManualHold manual(with_.state, account);
  with_.window.say("Select the SCC PDF page range and click Save. The completed PDF will be saved securely.");
  const auto pdf = std::make_shared<SCCPdfRequest>(transitFolder_, tab);
  const auto file = co_await fetch(pdf, manual.holder());
  // The person may have gone from one judgement to another before the site made the PDF.
  auto name = co_await citationIn(pdf->source);
  if (name.empty()) name = title;
  co_await captures_.savePDF(file.path(), name.empty() ? "SCC PDF" : name + " · PDF", account);
  with_.window.say("PDF saved for offline reading");
}

Task<TransitFile> SCCPdfSaving::fetch(std::shared_ptr<SCCPdfRequest> pdf, SCCHolder holder) {
  with_.state.awaitPDF(pdf);
  // In the print view the person has only to press "Save".
  std::optional<Part<>> triggering;
  if (isAt(pdf->source, scc_pages::kJudgement)) {
    triggering.emplace([this, pdf, holder]() -> Task<> { co_await trigger(pdf, holder); });
  }
  const Part<> limit([&clock = with_.clock, pdf]() -> Task<> {
    co_await clock.sleep(kLongestWait);
    pdf->fail(DesktopFailure::timeout());
  });
  const auto file = co_await outcome(pdf->file());
  co_await stopIfCancelled();
  with_.state.giveUpPDF(pdf);
  co_return file.value();
}

Task<> SCCPdfSaving::trigger(std::shared_ptr<SCCPdfRequest> pdf, SCCHolder holder) {
  const auto reply = co_await outcome(with_.pages.send("SCC_TRIGGER_PDF", Json::object(), holder));
  co_await stopIfCancelled();
  if (pdf->hasDownload()) co_return;
  if (!reply.succeeded()) {
    pdf->fail(reply.failure());
  } else if (!optionalFlag(reply.value(), "clicked").value_or(false)) {
    pdf->fail(DesktopFailure::manual("SCC did not offer a PDF control for this document."));
  }
}

}  // namespace velmor
