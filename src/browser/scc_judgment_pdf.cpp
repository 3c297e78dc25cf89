#include "browser/scc_judgment_pdf.h"

#include "browser/scc_site_pages.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

constexpr std::chrono::minutes kLongestWait{3};
constexpr std::chrono::seconds kLongestOpening{20};
constexpr std::chrono::milliseconds kBetweenLooks{250};
constexpr int kLooksAtPrintView = 20;

}  // namespace

Task<SCCJudgmentPdf::Download> SCCJudgmentPdf::providerPDF(Json source, SCCHolder holder) {
  with_.pages.ensureCurrent(holder);
  auto& tabs = with_.state.tabs;
  const auto start = tabs.active();
  if (!start || !DesktopPolicy::isResearchSiteURL(start->address()) || with_.state.awaitsPDF()) {
    throw DesktopFailure::invalidInput();
  }
  const auto before = tabs.all();
  const auto request = std::make_shared<SCCPdfRequest>(transitFolder_, start);
  with_.state.awaitPDF(request);
  const auto returnToMainWindow = with_.window.returnToMainWindow();
  with_.window.offerCancelDownload([request] {
    request->fail(DesktopFailure::manual("Download cancelled. Your finding is still available."));
  });
  with_.window.say("Downloading the original PDF from SCC Online…");

  auto file = co_await outcome(receive(request, std::move(source), holder));
  request->fail(DesktopFailure::cancelled());
  if (with_.state.giveUpPDF(request)) with_.window.offerCancelDownload({});
  tabs.closeWorkflowTabs(start, before);
  returnToMainWindow();
  // Whoever took the browser away meanwhile has said so there.
  if (with_.state.isHeldBy(*holder.id)) with_.window.say("Ready to view SCC sources.");
  co_return Download{std::move(file).value(), request->truePrintPages};
}

/// The site is led to the download while this waits for it. Once there is one, nothing else counts.
Task<TransitFile> SCCJudgmentPdf::receive(Request request, Json source, SCCHolder holder) {
  const Part<> printing([this, request, source, holder]() -> Task<> {
    const auto printed = co_await outcome(print(request, source, holder));
    co_await stopIfCancelled();
    if (!printed.succeeded() && !request->hasDownload()) request->fail(printed.failure());
  });
  const Part<> limit([&clock = with_.clock, request]() -> Task<> {
    co_await clock.sleep(kLongestWait);
    request->fail(DesktopFailure::manual(kFindingHasNoPDF));
  });
  co_return co_await request->file();
}

Task<> SCCJudgmentPdf::print(Request request, Json source, SCCHolder holder) {
  const int popupCount = with_.state.tabs.popupCount();
  with_.state.tabs.makeRoom();
  auto reply = co_await with_.pages.send("SCC_TRIGGER_PDF", source, holder);
  if (optionalFlag(reply, "openingViewer") == true) {
    co_await openViewer(request, source, holder, popupCount);
    with_.state.tabs.makeRoom();
    reply = co_await with_.pages.send("SCC_TRIGGER_PDF", source, holder);
  }
  if (optionalFlag(reply, "verified") != true) {
    throw DesktopFailure::manual("SCC changed the open judgement. Please reopen this finding.");
  }
  if (optionalFlag(reply, "clicked") == true) {
    co_await confirm(request, source, holder);
  } else {
    handOver("Choose Save Document on SCC to finish, or cancel this download.", holder);
  }
}

/// Some judgements can only be saved from a window of their own.
Task<> SCCJudgmentPdf::openViewer(Request request, Json source, SCCHolder holder, int popupCount) {
  const auto isOpen = [&tabs = with_.state.tabs, popupCount] {
    return tabs.popupCount() > popupCount && isAt(tabs.active(), scc_pages::kJudgement) &&
           !tabs.active()->isLoading();
  };
  co_await with_.pages.until(isOpen, holder, kLongestOpening);
  const auto shown = co_await with_.pages.send("SCC_READ_CITATION_RESULT", source, holder);
  if (optionalFlag(shown, "found") != true || objectAt(shown, "judgment").is_null()) {
    throw DesktopFailure::manual("SCC did not show a matching full judgement. Nothing was uploaded.");
  }
  request->source = with_.state.tabs.active();
}

/// The site may ask which pages are wanted, and prints the whole judgement only on request.
Task<> SCCJudgmentPdf::confirm(Request request, Json source, SCCHolder holder) {
  const auto isPrintView = [&tabs = with_.state.tabs] { return isAt(tabs.active(), scc_pages::kPrintView); };
  for (int looks = 0; looks < kLooksAtPrintView;) {
    co_await with_.clock.sleep(kBetweenLooks);
    if (request->hasDownload()) co_return;
    const auto tab = with_.state.tabs.active();
    // A slow page is on its way; the person could do nothing about it.
    if (tab && tab->isLoading()) continue;
    ++looks;
    if (!isPrintView()) continue;
    const auto reply = co_await with_.pages.send("SCC_CONFIRM_TRUEPRINT", source, holder);
    const auto pages = optionalInteger(reply, "pages");
    if (optionalFlag(reply, "confirmed") != true || !pages) continue;
    request->truePrintPages = static_cast<int>(*pages);
    request->source = tab;
    with_.window.say("Downloading the complete TruePrint PDF…");
    co_return co_await watchPrinting(request, holder);
  }
  if (request->hasDownload()) co_return;
  handOver(isPrintView() ? "SCC is preparing the PDF. Confirm the full judgement if asked."
                         : "Finish in SCC. Open Full Screen if needed, then choose Save Document.",
           holder);
}

/// Only the site's page tells that there will be no PDF.
Task<> SCCJudgmentPdf::watchPrinting(Request request, SCCHolder holder) {
  while (!request->hasDownload()) {
    co_await with_.clock.sleep(kBetweenLooks);
    const auto reply =
        co_await outcome(with_.pages.send("SCC_READ_EXECUTION_PROGRESS", Json::object(), holder));
    co_await stopIfCancelled();
    const bool hasFailed = reply.succeeded() && optionalFlag(reply.value(), "failed") == true;
    if (hasFailed || request->source->isErrorPage()) throw DesktopFailure::manual(kFindingHasNoPDF);
  }
}

void SCCJudgmentPdf::handOver(const std::string& hint, const SCCHolder& holder) {
  with_.window.say(hint);
  with_.window.show(holder.account, true);
}

}  // namespace velmor
