#include "content/desktop_files.h"

#include <utility>

#include "content/desktop_conversion_export.h"
#include "content/share_file_policy.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/worker.h"
#include "desktop/notice.h"
#include "desktop/save_dialog.h"
#include "platform/pdf.h"
#include "platform/saved_file.h"
#include "vault/while_current.h"

namespace velmor {

Task<> DesktopFiles::preview(Document document, OfflineAccount account) {
  co_await whileCurrent(with_.accounts, account, show(std::move(document), account));
}

Task<> DesktopFiles::show(Document document, OfflineAccount account) {
  const bool opens = document.mimeType == ShareFilePolicy::kPdf && co_await opensAsPdf(document.bytes);
  if (!opens) throw DesktopFailure::unsupported();
  with_.accounts.ensureCurrent(account);

  const int preview = ++lastPreview_;
  const Document named{nullptr, document.mimeType, document.fileName};
  previews_[preview].window = std::make_unique<PdfWindow>(
      PdfWindow::Setup{.title = document.fileName,
                       .document = std::move(document.bytes),
                       .transitFolder = with_.transitFolder,
                       .onSave =
                           [this, preview, named, account](const TransitFile& file) {
                             auto& [shown, saving] = previews_.at(preview);
                             if (saving.runs()) return;  // Somebody who clicks twice wants one file.
                             const auto window = Ref<GtkWindow>::keep(shown->window());
                             saving = spawn([this, file, named, window, account]() -> Task<> {
                               co_await saveFilledIn(file, named, window, account);
                             });
                           },
                       .onLink =
                           [this, preview, account](const std::string& url) {
                             followLink(url, previews_.at(preview).window->window(), account);
                           },
                       // Not from within its own signal.
                       .onClose = [this, preview] { post([this, preview] { previews_.erase(preview); }); }});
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
  // Who saves a document and quits at once wants to find it whole.
  const auto writing =
      spawnLasting([&accounts = with_.accounts, path, bytes = document.bytes, account]() -> Task<> {
        co_await onWorker([&accounts, path, bytes, account] {
          saveFile(*path, *bytes, [&] { accounts.ensureCurrent(account); });
        });
      });
  try {
    co_await writing.toEnd();
  } catch (const std::system_error& failure) {
    throw DesktopFailure::manual("The document was not saved: " + failure.code().message() + ".");
  }
}

/// The window's own button: nobody but the person waits for the answer.
Task<> DesktopFiles::saveFilledIn(TransitFile file, Document document, Ref<GtkWindow> window,
                                  OfflineAccount account) {
  try {
    document.bytes = co_await onWorker([file] {
      auto bytes =
          std::make_shared<const Bytes>(readFile(file.path(), DesktopConversionExport::kMaximumBytes));
      // The dialog may stay open for hours, and a crash would leave the document in the clear.
      Files::system().remove(file.path());
      return bytes;
    });
    co_await save(std::move(document), window, account);
  } catch (const std::system_error& failure) {
    showNotice(window.get(), "The document was not saved", failure.code().message() + ".");
  } catch (const DesktopFailure& failure) {
    if (failure.kind() == DesktopFailure::Kind::manual) showNotice(window.get(), failure.text(), "");
  } catch (const OfflineError&) {
    co_return;  // The window closes with its account.
  }
}

}  // namespace velmor
