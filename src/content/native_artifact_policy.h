#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "core/failure.h"
#include "core/json.h"
#include "core/url.h"
#include "platform/bounded_download.h"
#include "platform/content_configuration.h"

namespace velmor {

/// The service refused a request of its document viewer. Its text is the service's own, if it gave one.
class NativeArtifactHTTPError : public Failure {
 public:
  NativeArtifactHTTPError(int status, Json body);
  int status() const { return status_; }
  const Json& body() const { return body_; }

 private:
  int status_;
  Json body_;
};

/// What the page may fetch for the service's document viewer. No state; any thread. Refusals are
/// `OfflineError::invalidAsset`; a bad configuration fails with `OfflineError::configuration`.
namespace NativeArtifactPolicy {

inline constexpr std::uint64_t kMaximumJSONBytes = 4'194'304;
inline constexpr std::uint64_t kMaximumImageBytes = 33'554'432;
inline constexpr std::uint64_t kMaximumDocumentBytes = 134'217'728;

/// The types an answer may have, and how large it may be.
const BoundedDownloadTransport::MimeLimits& mimeLimits();

/// The address of a path at which the viewer reads, and which changes nothing.
Url viewerURL(const std::string& path, const ContentHTTPConfiguration& configuration);
/// A link to a content host of the service's own.
Url artifactURL(const std::string& link, const ContentHTTPConfiguration& configuration);
std::uint64_t downloadLimit(const Url& artifact);
/// The same for all signed links to one artifact.
std::string artifactKey(const Url& artifact);
/// The type that the file's first bytes tell, whatever image type was declared. Reads the file: call it on a
/// worker.
std::string validatedMIMEType(const std::filesystem::path& file, const std::string& declared);

}  // namespace NativeArtifactPolicy
}  // namespace velmor
