#pragma once

#include <map>
#include <string>

#include "core/spawn.h"
#include "core/turns.h"
#include "offline/download_jobs.h"

namespace velmor {

/// Whole cases on this device. For what each operation does, see `OfflineRuntime`.
class DownloadGroups {
 public:
  struct Collaborators {
    Isolated<OfflineVault>& vault;
    const MobileAccountCoordinator& accounts;
    ContentHTTP& http;
    DownloadJobs& jobs;
    Clock& clock;
  };

  explicit DownloadGroups(const Collaborators& with) : with_(with) {}

  Task<OfflineDownloadGroup> save(ContentResource resource, OfflineAccount account);
  Task<> remove(std::string groupId, OfflineAccount account);
  /// Finds out again what belongs to the groups of which it is not known.
  Task<> resume(OfflineAccount account);

 private:
  using AskedBy = DownloadJobs::AskedBy;

  void start(const OfflineDownloadGroup& group, AskedBy who, const OfflineAccount& account);
  bool isDiscovering(const std::string& groupId, const OfflineAccount& account);
  Task<> stopDiscovering(std::string groupId, OfflineAccount account);
  Task<> discover(OfflineDownloadGroup group, AskedBy who, OfflineAccount account);
  Task<> saveContents(OfflineDownloadGroup& group, AskedBy who, OfflineAccount account);

  Collaborators with_;
  Turns turns_;                                 // Saving and removing must not overlap.
  std::map<std::string, Running<>> discovery_;  // by account generation and group id
};

}  // namespace velmor
