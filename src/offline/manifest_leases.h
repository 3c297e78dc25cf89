#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "core/clock.h"
#include "vault/content_manifest.h"

namespace velmor {

/// Manifests that the service gave within the last minute, so that opening a document asks for its manifest
/// once and not for every page. Few and small enough to stay in memory. Main loop only.
class ManifestLeases {
 public:
  using Manifest = std::shared_ptr<const ContentManifest>;

  explicit ManifestLeases(Clock& clock) : clock_(clock) {}

  /// `generation` is that of the account for which it was fetched. One that is too large is not kept.
  void record(Manifest manifest, const std::string& generation);
  /// None without a fresh one; it has the wanted revision if the resource names one.
  Manifest find(const ContentResource& resource, const std::string& generation) const;
  /// The same, of whatever age: its links mostly last longer than a minute.
  Manifest latest(const ContentResource& resource, const std::string& generation) const;
  /// A link of this one was refused: the next look finds none, unless it has only just come.
  void giveUp(const Manifest& manifest);
  /// Drops what other accounts had; all without one.
  void keepOnly(const std::optional<std::string>& generation);

  std::size_t size() const { return leases_.size(); }

 private:
  struct Lease {
    Manifest manifest;
    std::string generation;
    Clock::Instant fetchedAt;
    std::int64_t bytes;
  };
  bool isFresh(const Lease& lease, const std::string& generation) const;
  bool hasRoomFor(std::int64_t bytes) const;

  Clock& clock_;
  std::map<std::string, Lease> leases_;  // By storage key.
};

}  // namespace velmor
