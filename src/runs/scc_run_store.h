#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "auth/session_fence.h"
#include "core/clock.h"
#include "core/spawn.h"
#include "core/task.h"
#include "core/worker.h"
#include "research/scc_capture_store.h"
#include "runs/scc_run_record.h"
#include "vault/offline_vault.h"

namespace velmor {

/// A change of a run that was saved, or that has stopped it.
struct SCCRunChanged {
  /// What the page gets to see of it now.
  Json summary;
  std::string ownerId;
  std::int64_t generation;
};

/// Keeps the research runs of the current account in memory and in the vault. Whoever changes a record does
/// it in place, between two awaits, and then calls `persist`: only that makes the change last and tells the
/// page. Operations fail with `OfflineError::accountChanged` once their account is no longer the current one.
/// Main loop only.
class SCCRunStore {
 public:
  struct Collaborators {
    Isolated<OfflineVault>& vault;
    SCCCaptureStore& captures;
    const MobileAccountCoordinator& accounts;
    const NativeAuthSessionFence& fence;
    Clock& clock;
  };
  explicit SCCRunStore(const Collaborators& with) : with_(with) {}

  /// What the vault finds the record of a run by.
  static ContentResource checkpointOf(const std::string& id);

  /// Returns when the runs of this account are here; callers share one load. Those of another account are
  /// dropped first. Fails as the vault does, and then the next call tries again.
  Task<> ensureLoaded(OfflineAccount account);
  /// Whose runs are here.
  const std::optional<OfflineAccount>& account() const { return account_; }
  /// Drops everything; saves that have begun still finish.
  void reset();
  /// Drops the runs of an account that is no longer the current one.
  void accountChanged();
  /// Called in the step that drops the runs, after it: what works for them ends with them.
  void onReset(std::function<void()> listener) { resetListeners_.push_back(std::move(listener)); }

  /// The record, to read and to change until the next await; null when there is none.
  SCCRunRecord* find(const std::string& id);
  /// Throws `OfflineError::notFound`.
  SCCRunRecord& require(const std::string& id);
  /// In order of the ids.
  std::vector<std::string> ids() const;
  /// Runs that couldn't be read, and may be whole.
  bool hasUnread() const { return !unread_.empty(); }
  /// Reads them again, and takes in those that came back with the data folder. All that are found go on.
  Task<> recoverUnread(OfflineAccount account);
  /// The same for one id, unless it has a record. Fails as the vault does when it has one that can't be read.
  Task<> recover(std::string id, OfflineAccount account);
  void put(const std::string& id, SCCRunRecord record);
  void forget(const std::string& id);

  /// Saves the record as it is at this moment, then publishes its summary. It begins at once and finishes
  /// whatever becomes of the caller, so a cancelled task may call it; only awaiting the result throws there.
  /// Saves of one run reach the vault in their order. Fails with `OfflineError::notFound` without a record,
  /// and as `SCCCaptureStore` does; the change then stays in memory, and is published only if the run has
  /// stopped.
  Running<> persist(const std::string& id, const OfflineAccount& account);
  /// The last save of the run, which may have ended.
  std::optional<Running<>> lastWrite(const std::string& id) const;
  /// For a change that could not be saved and was taken back. The record still counts as unsaved: nobody
  /// knows how far the save came.
  void forgetWrite(const std::string& id);

  /// Runs whose last save failed. The worker saves them before anything else, and tries again later as long
  /// as there are any.
  bool hasUnsaved() const { return !unsaved_.empty(); }
  /// Never fails.
  Task<> saveUnsaved(OfflineAccount account);

  /// What the page gets to see of a run.
  Json runSummary(const SCCRunRecord& record, const OfflineAccount& account) const;
  /// The summaries as they were last published, by id: of a run that goes on they tell only what is saved.
  const std::map<std::string, Json>& publishedRuns() const { return published_; }
  /// Queued, and saved as such.
  bool isRunnable(const std::string& id) const;

 private:
  Task<> save(std::string id, SCCRunRecord record, OfflineAccount account) const;
  void publish(const std::string& id, Json summary, const OfflineAccount& account);

  Task<> load(OfflineAccount account, int period);
  Task<> findUnread(OfflineAccount account);
  Task<> readAgain(std::string id, OfflineAccount account);
  Task<std::optional<SCCRunRecord>> read(std::string id, OfflineAccount account) const;
  /// Throws `OfflineError::accountChanged`, also once the runs of this period were dropped.
  void ensureCurrent(const OfflineAccount& account, int period) const;

  Collaborators with_;
  std::vector<std::function<void()>> resetListeners_;

  int period_ = 0;  // Ends with every reset.
  std::optional<Running<>> loading_;
  std::string loadingFor_;  // the generation of the account
  std::optional<OfflineAccount> account_;
  std::map<std::string, SCCRunRecord> jobs_;
  std::map<std::string, Json> published_;
  std::set<std::string> unsaved_, unread_;
  int list_ = 0;  // Of the vault, by `OfflineVault::listsRead`, when the runs were last looked for.
  /// The last of each run. They outlive a reset, so that nobody reads or writes a run beside them.
  std::map<std::string, Running<>> writes_;
};

}  // namespace velmor
