#include "browser/scc_site_policy.h"

#include "content/native_artifact_policy.h"
#include "core/desktop_policy.h"

namespace velmor::SCCSitePolicy {
namespace {

bool isBlank(const std::string& url) { return url.empty() || url == "about:blank"; }

/// The library shows PDF documents with pages of its own.
bool isOfPdfViewer(const std::string& url) { return url.starts_with("webkit-pdfjs-viewer:"); }

bool isPdf(const std::string& mimeType) {
  return mimeType == "application/pdf" || mimeType == "application/octet-stream";
}

}  // namespace

Verdict navigation(const std::string& url, bool clicked, bool awaitsPDF) {
  const auto parsed = Url::parse(url);
  if (isBlank(url) || isOfPdfViewer(url) || DesktopPolicy::isResearchSiteURL(parsed)) return Verdict::allow;
  // A blob's address names the site whose page made it.
  if (awaitsPDF && DesktopPolicy::isResearchSiteOrBlobURL(parsed)) return Verdict::download;
  const bool leadsOut =
      clicked && parsed && parsed->scheme() == "https" && DesktopPolicy::isAllowedExternalURL(*parsed);
  return leadsOut ? Verdict::openOutside : Verdict::refuse;
}

Response Response::of(WebKitURIResponse* response) {
  const auto text = [](const char* value) { return std::string(value ? value : ""); };
  return {.url = text(webkit_uri_response_get_uri(response)),
          .length = static_cast<std::int64_t>(webkit_uri_response_get_content_length(response)),
          .mimeType = text(webkit_uri_response_get_mime_type(response))};
}

bool Response::isTooLarge() const {
  return length > static_cast<std::int64_t>(NativeArtifactPolicy::kMaximumDocumentBytes);
}

Verdict response(const Response& response, bool awaitsPDF) {
  if (isOfPdfViewer(response.url) || isBlank(response.url)) return Verdict::allow;
  if (!DesktopPolicy::isResearchSiteOrBlobURL(Url::parse(response.url))) return Verdict::refuse;
  // Of any size: whoever awaits it must hear of it.
  if (awaitsPDF && isPdf(response.mimeType)) return Verdict::download;
  if (response.isTooLarge()) return Verdict::refuse;
  return response.showable ? Verdict::allow : Verdict::download;
}

bool mayOpenWindow(const std::string& url, bool awaitsPDF) {
  const auto parsed = Url::parse(url);
  return isBlank(url) || DesktopPolicy::isResearchSiteURL(parsed) ||
         (awaitsPDF && DesktopPolicy::isResearchSiteOrBlobURL(parsed));
}

}  // namespace velmor::SCCSitePolicy
