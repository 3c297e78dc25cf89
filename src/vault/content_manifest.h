#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace velmor {

/// One thing that the service offers for offline use: a document, a judgment, a conversation.
struct ContentResource {
  std::string kind;
  std::string id;
  std::optional<std::string> workspaceId;
  std::optional<std::string> caseId;
  std::optional<std::string> title;
  std::optional<std::string> revision;
  std::optional<std::string> processingStatus;  // "ready", "processing" or "failed"
  /// How many assets of each role the complete content has.
  std::optional<std::map<std::string, std::int64_t>> requiredArtifactCounts;
  std::optional<std::string> surface;
  std::optional<std::string> orderCoverage;  // "all" or "latest5"
  std::optional<std::int64_t> unavailableCount;
  std::optional<std::int64_t> omittedOrderCount;

  bool operator==(const ContentResource&) const = default;

  /// Names the resource in the vault, in 64 lower-case hexadecimal digits.
  std::string storageKey() const;
  /// The same for every case context; names it in subscriptions and automatic downloads.
  std::string scopeKey() const;
  /// Throws `OfflineError::invalidManifest`.
  void validate() const;
};

/// One downloadable piece of a resource.
struct ContentAsset {
  std::string id;
  std::string role;
  std::optional<std::string> url;
  std::optional<std::string> inlineBase64;
  std::string mimeType;
  std::int64_t sizeBytes = 0;
  std::optional<std::string> sha256;
  std::optional<std::int64_t> pageNumber;
  std::optional<std::string> filename;
  std::optional<std::map<std::string, std::string>> httpHeaders;

  bool operator==(const ContentAsset&) const = default;

  /// Names the asset in its revision's folder, in 64 lower-case hexadecimal digits.
  std::string fileKey() const;
  /// The name of its sealed file there.
  std::string sealedName() const { return fileKey() + ".sealed"; }
  /// A copy that still tells whether the body came inline.
  ContentAsset withoutInlineBody() const;
};

/// Everything that makes up one revision of a resource.
struct ContentManifest {
  std::int64_t version = 1;
  std::string ownerId;
  ContentResource resource;
  std::vector<ContentAsset> assets;
  std::optional<std::string> nextCursor;

  /// Throws `OfflineError::invalidManifest` or `invalidAsset` for content that is not for this owner, or
  /// unsafe as a file name or request header; with `requireReady` also for content that is not complete.
  void validate(const std::string& forOwner, bool requireReady) const;
  ContentManifest withoutInlineBodies() const;
  /// The exact size of the assets' sealed files.
  std::int64_t estimatedSealedBytes() const;
  std::int64_t totalBytes() const;
};

}  // namespace velmor
