#pragma once

#include <cstddef>
#include <string>

#include "runs/scc_run_client.h"
#include "runs/scc_run_store.h"

namespace velmor {

/// Tells the service what runs owe it. A message stays in the record until the service has taken it, and
/// leaves only if it is still the one that was sent. Each operation does nothing when nothing is owed, and
/// fails as `SCCRunClient` and `SCCRunStore::persist`. Main loop only.
class SCCRunMessages {
 public:
  SCCRunMessages(SCCRunStore& store, SCCRunClient& client) : store_(store), client_(client) {}

  /// The report on the findings.
  Task<> sendOutbox(std::string id, OfflineAccount account);
  /// Asks whether the refund of a run without a plan has come.
  Task<> sendSettlement(std::string id, OfflineAccount account);
  /// That the run waits, or has ended without findings.
  Task<> sendControl(std::string id, OfflineAccount account);

  /// What the service knows of a run; null when it has never heard of it.
  Task<Json> lookUp(std::string id, OfflineAccount account);

  /// How far the executing run has come; never kept, so callers drop its failure.
  Task<> reportProgress(std::string id, std::string stage, std::size_t completedQueries,
                        std::size_t totalQueries, OfflineAccount account);

 private:
  /// Drops a message that the service has taken.
  Task<> settle(std::string id, SCCRunRecord::Message message, Json sent, OfflineAccount account);
  /// Learns the service's id of a run, and returns whether the control message can be sent now.
  Task<bool> findServerRun(std::string id, Json message, OfflineAccount account);

  SCCRunStore& store_;
  SCCRunClient& client_;
};

}  // namespace velmor
