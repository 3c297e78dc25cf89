#include "content/desktop_conversion_export.h"

#include <charconv>
#include <map>
#include <utility>

#include "content/share_file_policy.h"
#include "core/build_settings.h"
#include "core/offline_error.h"
#include "core/text.h"
#include "core/worker.h"
#include "platform/files.h"

namespace velmor {
namespace {

constexpr auto kStoredPath = R"(/cases/[a-zA-Z0-9_-]{1,36}/documents/[a-zA-Z0-9_-]{1,36}\.[pP][dD][fF])";
constexpr auto kRenderedPath =
    "/cases/[a-zA-Z0-9_-]{1,36}/documents/[a-zA-Z0-9_-]{1,36}/renders/[a-f0-9]{64}/[a-f0-9]{64}/"
    "output\\.(pdf|docx)";
constexpr int kLongestLife = 600;  // Seconds that a link may be good for.

bool isDocumentPath(const Url& url) {
  const auto host = url.host().value_or("");
  return (host == build::kDocumentStore && matches(url.encodedPath(), kStoredPath)) ||
         (host == build::kRenderStore && matches(url.encodedPath(), kRenderedPath));
}

int numberIn(const std::string& text) {
  int number = 0;
  const auto* const end = text.data() + text.size();
  return std::from_chars(text.data(), end, number).ptr == end ? number : 0;
}

/// Whether the query is a whole signature of the object store for a download of this type.
bool isSigned(const Url& url, const std::string& mimeType) {
  std::map<std::string, std::string> items;
  for (const auto& item : url.queryItems()) {
    if (!items.emplace(item.name, item.value.value_or("")).second) return false;
  }
  const auto expires = numberIn(items["X-Amz-Expires"]);
  return items["X-Amz-Algorithm"] == "AWS4-HMAC-SHA256" && items["X-Amz-SignedHeaders"] == "host" &&
         items["X-Amz-Credential"].ends_with("/us-east-1/s3/aws4_request") && expires >= 1 &&
         expires <= kLongestLife && matches(items["X-Amz-Signature"], "[a-f0-9]{64}") &&
         items["response-content-disposition"].starts_with("attachment;") &&
         items["response-content-type"] == mimeType;
}

std::shared_ptr<const Bytes> checkedBytes(const std::filesystem::path& file, const std::string& mimeType) {
  auto bytes = std::make_shared<const Bytes>(readFile(file, DesktopConversionExport::kMaximumBytes));
  const bool isRight = mimeType == ShareFilePolicy::kPdf
                           ? textOf(*bytes).starts_with(ShareFilePolicy::kPdfStart)
                           : ShareFilePolicy::isOfficePackage(*bytes, ShareFilePolicy::kDocxMainPart);
  if (!isRight) throw OfflineError::corrupted();
  return bytes;
}

}  // namespace

std::optional<DesktopConversionExport> DesktopConversionExport::recognize(
    const std::string& link, const ContentHTTPConfiguration& configuration) {
  const auto parsed = Url::parse(link);
  if (!parsed || !isDocumentPath(*parsed)) return std::nullopt;
  const auto url = configuration.approvedAssetURL(link);
  const std::string mimeType =
      url.encodedPath().ends_with(".docx") ? ShareFilePolicy::kDocx : ShareFilePolicy::kPdf;
  if (url.port() || !isSigned(url, mimeType)) return std::nullopt;
  return DesktopConversionExport(url, mimeType);
}

Task<std::shared_ptr<const Bytes>> DesktopConversionExport::download(
    ContentDownloadTransport& transport) const {
  const auto answer = co_await transport.download({.url = url_.text()}, kMaximumBytes);
  if (answer.response.status != 200 || answer.response.mimeType() != mimeType_ ||
      std::filesystem::file_size(answer.file.path()) == 0) {
    throw OfflineError::invalidAsset("The document could not be downloaded. Try again.");
  }
  co_return co_await onWorker(
      [file = answer.file, mimeType = mimeType_] { return checkedBytes(file.path(), mimeType); });
}

}  // namespace velmor
