#pragma once

#include <webkit/webkit.h>

#include <cstdint>
#include <filesystem>
#include <optional>

#include "browser/scc_tabs.h"
#include "content/native_artifact_policy.h"
#include "core/completion.h"
#include "core/task.h"
#include "platform/gobject.h"
#include "platform/transit_file.h"

namespace velmor {

/// Somebody's wait for the PDF of a judgement, which the site delivers as a download. The download ends with
/// this object, and nothing of a failed one stays.
class SCCPdfRequest {
 public:
  SCCPdfRequest(std::filesystem::path transitFolder, SCCTabs::Tab from,
                std::uint64_t largest = NativeArtifactPolicy::kMaximumDocumentBytes)
      : source(std::move(from)), transitFolder_(std::move(transitFolder)), largest_(largest) {}
  ~SCCPdfRequest();
  SCCPdfRequest(const SCCPdfRequest&) = delete;

  /// Where the site makes the PDF. Until it has told the number of its pages, the PDF may also come from
  /// whatever tab is shown, which then is the source.
  SCCTabs::Tab source;
  std::optional<int> truePrintPages;

  /// Whether the download is the awaited one, which this then looks after. The first one is.
  bool take(WebKitDownload* download, const SCCTabs::Tab& from, const SCCTabs::Tab& shown);
  /// From now on the download alone decides what comes of the wait.
  bool hasDownload() const { return static_cast<bool>(download_); }

  /// Ends the wait with a failure of somebody else's.
  void fail(std::exception_ptr failure);
  template <class Failure>
    requires std::is_base_of_v<std::exception, Failure>
  void fail(Failure failure) {
    fail(std::make_exception_ptr(std::move(failure)));
  }
  /// The file, which begins as a PDF does and isn't too large. Throws `DesktopFailure` or `OfflineError` with
  /// a text for the person.
  Task<TransitFile> file() const { co_return co_await file_.wait(); }

 private:
  bool lacksRoom() const;
  void decideDestination(const TransitFile& file);
  void finish(const TransitFile& file);

  std::filesystem::path transitFolder_;
  std::uint64_t largest_;
  Ref<WebKitDownload> download_;
  bool isRunning_ = false;
  Connections signals_;
  Completion<TransitFile> file_;
};

}  // namespace velmor
