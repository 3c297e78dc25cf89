#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "updates/update_configuration.h"

/// What the program and the update service tell each other. Their JSON form is that of `fromJson` and
/// `jsonText`; dates are ISO 8601 text.
namespace velmor {

/// A file of a web build. The digest has 64 lower-case hexadecimal digits.
struct UpdateFile {
  std::string path;
  std::string sha256;
  std::int64_t sizeBytes = 0;
  bool operator==(const UpdateFile&) const = default;
};

/// A web build on offer.
struct UpdateTarget {
  /// The digest of the archive.
  std::string releaseId;
  std::string archiveSha256;
  std::string signatureBase64;
  std::int64_t archiveBytes = 0;
  std::int64_t expandedBytes = 0;
  std::vector<UpdateFile> files;
  std::string webRevision;
  std::int64_t minNativeBuild = 0;
  std::optional<std::int64_t> maxNativeBuild;
  std::string bridgeVersion;
  std::vector<std::string> requiredCapabilities;
  bool operator==(const UpdateTarget&) const = default;

  /// Throws `UpdateFailure`: `unsafePath` for the path of a file, else `invalidCatalog`. Afterwards every
  /// path is safe, no two files share one, and all sizes are within `UpdateLimits`.
  void validate() const;
  /// Whether this program can run it.
  bool isCompatible(std::int64_t nativeBuild, const UpdateConfiguration& configuration) const;
};

struct UpdateCatalog {
  std::int64_t schemaVersion = 0;
  std::string appId;
  std::string environment;
  std::string channel;
  std::int64_t sequence = 0;
  std::string issuedAt;
  std::vector<UpdateTarget> targets;
};

/// A catalog as it arrives: to be believed only after `UpdateCrypto::verifyCatalog`.
struct SignedUpdateCatalog {
  std::string keyId;
  std::string payloadBase64;
  std::string signatureBase64;
};

/// The permission to download one archive for a few minutes.
struct UpdateDownloadGrant {
  std::int64_t version = 0;
  std::string downloadId;
  std::string downloadUrl;
  std::string releaseId;
  std::int64_t archiveBytes = 0;
  std::int64_t chunkBytes = 0;
  std::string expiresAt;
};

/// A step of an update that the service is still to hear of.
struct UpdateEvent {
  std::string id;
  std::string type;
  std::string releaseId;
  std::string occurredAt;
  std::optional<std::string> reason;
  std::string ownerId;
  std::int64_t authGeneration = 0;
  std::string installationId;
  std::string nativeBuild;
};

/// Who is signed in, in which session, and the token that proves it.
struct UpdateAuthorization {
  std::string ownerId;
  std::int64_t generation = 0;
  std::string idToken;
  bool operator==(const UpdateAuthorization&) const = default;
};

}  // namespace velmor
