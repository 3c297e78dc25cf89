#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/clock.h"
#include "core/spawn.h"
#include "offline/download_line.h"
#include "offline/download_run.h"
#include "platform/network_state.h"

namespace velmor {

/// Runs the download jobs of the current account, as `DownloadLine` has them follow each other. For what each
/// operation does, see `OfflineRuntime`.
class DownloadJobs {
 public:
  struct Collaborators {
    Isolated<OfflineVault>& vault;
    const MobileAccountCoordinator& accounts;
    ContentHTTP& http;
    const NetworkState& network;
    Clock& clock;
  };

  explicit DownloadJobs(const Collaborators& with);

  using AskedBy = OfflineVault::AskedBy;
  /// With one save of the vault's index for them all.
  Task<std::vector<OfflineJob>> save(std::vector<OfflineVault::DownloadRequest> requests,
                                     OfflineAccount account, AskedBy who = AskedBy::person);
  Task<OfflineJob> retry(std::string jobId, OfflineAccount account);
  Task<OfflineJob> waitFor(std::string jobId, OfflineAccount account);
  Task<> cancel(std::string jobId, OfflineAccount account);
  /// Ends the downloads of jobs that are over for the vault.
  void stop(const std::vector<std::string>& jobIds);

  /// Takes up what the last run of the program left, and finds out whether what was refused arrives now.
  Task<> resume(OfflineAccount account);
  /// Ends when no download works any more for an account that has ended.
  Task<> othersEnded();

 private:
  struct Download {
    OfflineAccount account;
    DownloadLine::Run run;
    Running<> task;
  };

  /// Starts what is next. Any number may run at once.
  Task<> schedule();
  /// Does nothing for a job whose download runs.
  void start(const OfflineJob& job, const OfflineAccount& account);
  DownloadLine::Running running();

  Collaborators with_;
  DownloadRun run_;
  std::map<std::string, Download> running_;  // by job id, until they have ended
  DownloadLine line_;
  Held<> waking_;
};

}  // namespace velmor
