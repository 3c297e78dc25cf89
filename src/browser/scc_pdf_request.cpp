#include "browser/scc_pdf_request.h"

#include <exception>
#include <fstream>
#include <string>
#include <utility>

#include "browser/scc_site_policy.h"
#include "core/cause.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "platform/files.h"
#include "platform/gio.h"

namespace velmor {
namespace {

constexpr auto kNoPDF = "SCC sent something else in place of the PDF. Please try again later.";
constexpr auto kTooLarge = "The PDF from SCC is too large to be saved.";

bool beginsAsPdf(const std::filesystem::path& file) {
  std::string start(5, 0);
  std::ifstream(file, std::ios::binary).read(start.data(), 5);
  return start == "%PDF-";
}

}  // namespace

SCCPdfRequest::~SCCPdfRequest() { fail(DesktopFailure::cancelled()); }

bool SCCPdfRequest::take(WebKitDownload* download, const SCCTabs::Tab& from, const SCCTabs::Tab& shown) {
  if (download_.get() == download) return true;  // Older tabs of the account ask as well.
  const bool isFromRightTab = from && (from == source || (!truePrintPages && from == shown));
  if (download_ || file_.settled() || !isFromRightTab) return false;
  download_ = Ref<WebKitDownload>::keep(download);
  source = from;
  isRunning_ = true;
  const TransitFile file(transitFolder_, "velmor-download-scc-");
  // The library may still put a file there that was complete when it was cancelled.
  connect<void(WebKitDownload*)>(download, "finished", [file](auto*) {});
  signals_.on<gboolean(WebKitDownload*, const char*)>(download, "decide-destination",
                                                      [this, file](auto&&...) {
                                                        decideDestination(file);
                                                        return TRUE;
                                                      });
  signals_.on<void(WebKitDownload*, guint64)>(download, "received-data", [this](auto* running, auto) {
    if (webkit_download_get_received_data_length(running) > largest_) fail(DesktopFailure::manual(kTooLarge));
  });
  signals_.on<void(WebKitDownload*, GError*)>(download, "failed", [this](auto*, GError* error) {
    isRunning_ = false;
    if (lacksRoom()) return fail(OfflineError::diskFull());
    traceFailure("PDF download", std::make_exception_ptr(GlibError(error)));
    fail(DesktopFailure::manual("The download from SCC broke off. Please try again."));
  });
  signals_.on<void(WebKitDownload*)>(download, "finished", [this, file](auto*) { finish(file); });
  return true;
}

void SCCPdfRequest::fail(std::exception_ptr failure) {
  if (!file_.fail(std::move(failure)) || !download_) return;
  signals_.clear();
  // Cancelling one that has ended would crash the library.
  if (isRunning_) webkit_download_cancel(download_.get());
}

/// Of a full disk the library says only that the download was cancelled.
bool SCCPdfRequest::lacksRoom() const {
  const auto free = Files().freeBytes(transitFolder_);
  auto* response = webkit_download_get_response(download_.get());
  return free && *free <= (response ? webkit_uri_response_get_content_length(response) : 0);
}

void SCCPdfRequest::decideDestination(const TransitFile& file) {
  const auto response = SCCSitePolicy::Response::of(webkit_download_get_response(download_.get()));
  if (SCCSitePolicy::response(response, true) != SCCSitePolicy::Verdict::download) {
    fail(DesktopFailure::manual(kNoPDF));
  } else if (response.isTooLarge()) {
    fail(DesktopFailure::manual(kTooLarge));
  } else {
    webkit_download_set_destination(download_.get(), file.path().c_str());
  }
}

void SCCPdfRequest::finish(const TransitFile& file) {
  isRunning_ = false;
  if (file_.settled()) return;
  std::error_code unreadable;
  if (std::filesystem::file_size(file.path(), unreadable) > largest_ && !unreadable) {
    fail(DesktopFailure::manual(kTooLarge));
  } else if (unreadable || !beginsAsPdf(file.path())) {
    fail(DesktopFailure::manual(kNoPDF));
  } else {
    file_.resolve(file);
  }
}

}  // namespace velmor
