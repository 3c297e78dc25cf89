#include "content/desktop_files.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "content/desktop_conversion_export.h"
#include "content/share_file_policy.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/worker.h"
#include "desktop/bring_to_front.h"
#include "desktop/notice.h"
#include "desktop/printing.h"
#include "desktop/question.h"
#include "desktop/save_dialog.h"
#include "platform/pdf.h"
#include "platform/saved_file.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

const Question kCloseUnsaved{
    .title = "Close without saving?",
    .text = "What you filled in is not saved yet. It is lost when you close the document.",
    .consent = "Close without saving"};
constexpr auto kUnsaved = "What you filled in is not saved yet.";
constexpr auto kReopened = "The document had to be opened again";
constexpr auto kUnshowable = "The document can't be shown any longer";
constexpr auto kLost = "What you filled in and did not save is lost.";
constexpr auto kUnwritable =
    "What you filled in can't be saved in this document. Open it again, save it, and fill it in with another "
    "program.";

}  // namespace

Task<> DesktopFiles::preview(Document document, OfflineAccount account) {
  co_await whileCurrent(with_.accounts, account, show(std::move(document), account));
}

Task<> DesktopFiles::show(Document document, OfflineAccount account) {
  const bool opens = document.mimeType == ShareFilePolicy::kPdf && co_await opensAsPdf(document.bytes);
  if (!opens) throw DesktopFailure::unsupported();
  with_.accounts.ensureCurrent(account);

  const int preview = ++lastPreview_;
  previews_[preview].window = std::make_unique<PdfWindow>(PdfWindow::Setup{
      .title = document.fileName,
      .document = document.bytes,
      .transitFolder = with_.transitFolder,
      .onSave = [this, preview, document, account](
                    const TransitFile& file,
                    int entries) { savePressed(preview, file, entries, document, account); },
      .onSaveAttachment =
          [this, preview, account](const TransitFile& file, const std::string& name) {
            savePressed(preview, file, 0, {.fileName = ShareFilePolicy::fileName(name, "")}, account);
          },
      .onInput = [this, preview] { filledIn(preview); },
      .onCrash = [this, preview](bool comesBack) { viewerCrashed(preview, comesBack); },
      .onLink =
          [this, preview, account](const std::string& url) {
            followLink(url, previews_.at(preview).window->window(), account);
          },
      .onClose =
          [this, preview] {
            if (!previews_.at(preview).closing.runs()) close(preview);
          }});
}

void DesktopFiles::filledIn(int preview) {
  auto& shown = previews_.at(preview);
  if (!shown.unsaved) shown.unsaved.emplace(shown.window->window(), kUnsaved);
}

void DesktopFiles::viewerCrashed(int preview, bool comesBack) {
  auto& shown = previews_.at(preview);
  const bool isLost = shown.unsaved.has_value();
  shown.unsaved.reset();
  if (comesBack && !isLost) return;
  showNotice(shown.window->window(), comesBack ? kReopened : kUnshowable, isLost ? kLost : "");
}

void DesktopFiles::close(int preview) {
  previews_.at(preview).closing = spawn([this, preview]() -> Task<> {
    if (!co_await mayClose(preview)) co_return;
    const auto shown = previews_.find(preview);
    if (shown == previews_.end()) co_return;  // Its account has ended meanwhile.
    shown->second.window->hide();
    co_await printed(Ref<WebKitWebView>::keep(shown->second.window->view()));
    previews_.erase(preview);
  });
}

Task<bool> DesktopFiles::mayClose(int preview) {
  const auto& asked = *previews_.find(preview);
  const auto window = Ref<GtkWindow>::keep(asked.second.window->window());
  if (!isUnsaved(asked)) co_return true;
  const bool agrees = co_await ask(window, kCloseUnsaved);
  const auto shown = previews_.find(preview);
  if (shown == previews_.end()) co_return true;  // Its account has ended meanwhile.
  // It may be printed for a while yet, and nobody is asked twice.
  if (agrees) shown->second.unsaved.reset();
  co_return agrees;
}

Task<bool> DesktopFiles::closeUnsaved() {
  for (;;) {
    const auto next = std::ranges::find_if(previews_, isUnsaved);
    if (next == previews_.end()) co_return true;
    const int preview = next->first;
    next->second.closing.cancel();  // It may be asking the same.
    bringToFront(next->second.window->window());
    if (!co_await mayClose(preview)) co_return false;
    if (previews_.contains(preview)) close(preview);
  }
}

Task<> DesktopFiles::leavePreviews() {
  std::vector<Ref<WebKitWebView>> views;
  for (const auto& [_, shown] : previews_) {
    shown.window->hide();
    views.push_back(Ref<WebKitWebView>::keep(shown.window->view()));
  }
  for (const auto& view : views) co_await printed(view);
}

/// As a link of the page.
void DesktopFiles::followLink(const std::string& address, GtkWindow* window,
                              const OfflineAccount& account) const {
  const auto url = Url::parse(address);
  if (!url || url->scheme() != "https" || !DesktopPolicy::isAllowedExternalURL(*url)) return;
  if (!DesktopPolicy::isResearchSiteURL(url)) {
    with_.openOutside(address);
    return;
  }
  doOrTell(window, [&] { with_.openResearch(address, account); });
}

Task<> DesktopFiles::save(Document document, Ref<GtkWindow> window, OfflineAccount account) {
  co_await whileCurrent(with_.accounts, account,
                        askAndWrite(std::move(document), std::move(window), account));
}

Task<> DesktopFiles::askAndWrite(Document document, Ref<GtkWindow> window, OfflineAccount account) {
  const auto path = co_await askWhereToSave(std::move(window), document.fileName);
  if (!path) throw DesktopFailure::cancelled();
  with_.accounts.ensureCurrent(account);
  // Who saves a document and signs out or quits at once wants to find it whole.
  const auto writing = spawnLasting([path, bytes = document.bytes]() -> Task<> {
    co_await onWorker([path, bytes] { saveFile(*path, *bytes); });
  });
  std::erase_if(writing_, [](const auto& earlier) { return earlier.ended(); });
  writing_.push_back(writing);
  try {
    co_await writing.toEnd();
  } catch (const std::system_error& failure) {
    throw DesktopFailure::manual("The document was not saved: " + failure.code().message() + ".");
  }
}

Task<> DesktopFiles::written() const {
  const auto writing = writing_;
  for (const auto& each : writing) co_await outcome(each);
}

/// The window's own button: nobody but the person waits for the answer.
void DesktopFiles::savePressed(int preview, const TransitFile& file, int entries, const Document& document,
                               const OfflineAccount& account) {
  auto& shown = previews_.at(preview);
  if (shown.saving.runs()) return;  // Somebody who clicks twice wants one file.
  const auto window = Ref<GtkWindow>::keep(shown.window->window());
  shown.saving = spawn([this, &shown, entries, file, document, window, account]() -> Task<> {
    const bool saved = co_await saveFilledIn(file, document, entries > 0, window, account);
    co_await stopIfCancelled();
    if (saved && shown.window->entries() == entries) shown.unsaved.reset();
  });
}

Task<bool> DesktopFiles::saveFilledIn(TransitFile file, Document document, bool isFilledIn,
                                      Ref<GtkWindow> window, OfflineAccount account) {
  try {
    auto written = co_await onWorker([file] {
      // Where it finds no room, the library leaves no file and says nothing.
      if (!std::filesystem::exists(file.path())) throw std::system_error(ENOSPC, std::generic_category());
      auto bytes =
          std::make_shared<const Bytes>(readFile(file.path(), DesktopConversionExport::kMaximumBytes));
      // The dialog may stay open for hours, and a crash would leave the document in the clear.
      Files::system().remove(file.path());
      return bytes;
    });
    co_await stopIfCancelled();
    // An attached file can be empty, and has no other bytes.
    const bool isUnwritable = written->empty() && document.bytes;
    if (isUnwritable && isFilledIn) throw DesktopFailure::manual(kUnwritable);
    if (!isUnwritable) document.bytes = std::move(written);
    co_await save(std::move(document), window, account);
    co_return true;
  } catch (const std::system_error& failure) {
    showNotice(window.get(), "The document was not saved", failure.code().message() + ".");
  } catch (const DesktopFailure& failure) {
    if (failure.kind() == DesktopFailure::Kind::manual) showNotice(window.get(), failure.text(), "");
  } catch (const OfflineError&) {
    co_return false;  // The window closes with its account.
  }
  co_return false;
}

}  // namespace velmor
