#pragma once

#include <optional>
#include <set>
#include <string>

#include "offline/download_jobs.h"

namespace velmor {

/// Keeps what the user has subscribed to on this device. For what each operation does, see `OfflineRuntime`.
class Subscriptions {
 public:
  struct Collaborators {
    Isolated<OfflineVault>& vault;
    const MobileAccountCoordinator& accounts;
    ContentHTTP& http;
    DownloadJobs& jobs;
    Clock& clock;
  };

  explicit Subscriptions(const Collaborators& with) : with_(with) {}

  Task<> synchronize(OfflineAccount account);
  /// The same unless it was done within the last minute.
  Task<> synchronizeIfDue(OfflineAccount account);
  Task<> setAutomatic(bool enabled, ContentResource resource, OfflineAccount account);

 private:
  Task<> mirror(OfflineAccount account);

  struct Sync {
    std::string generation;  // of the account
    Clock::Instant end;
  };

  Collaborators with_;
  std::set<std::string> running_;  // account generations
  std::optional<Sync> last_;
};

}  // namespace velmor
