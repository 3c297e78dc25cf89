#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "core/bytes.h"
#include "core/task.h"
#include "core/url.h"
#include "platform/bounded_download.h"
#include "platform/content_configuration.h"

namespace velmor {

/// A presigned link to a document that the service keeps for a case, or has rendered for one.
class DesktopConversionExport {
 public:
  static constexpr std::uint64_t kMaximumBytes = 209'715'200;

  /// None for anything but the exact form of such links. Throws `OfflineError` when the storage host is not
  /// approved.
  static std::optional<DesktopConversionExport> recognize(const std::string& link,
                                                          const ContentHTTPConfiguration& configuration);

  const std::string& mimeType() const { return mimeType_; }

  /// The document, whole and of its type. Throws `OfflineError` besides the transport's failures.
  Task<std::shared_ptr<const Bytes>> download(ContentDownloadTransport& transport) const;

 private:
  DesktopConversionExport(Url url, std::string mimeType)
      : url_(std::move(url)), mimeType_(std::move(mimeType)) {}

  Url url_;
  std::string mimeType_;
};

}  // namespace velmor
