#include "runs/scc_run_store.h"

#include <string_view>
#include <utility>

#include "core/cause.h"
#include "core/end_of.h"
#include "core/notifications.h"
#include "core/offline_error.h"
#include "research/capture_record.h"

namespace velmor {
namespace {

constexpr auto kTitle = "SCC execution checkpoint";

/// The runs that the vault lists, and which of its lists that is.
struct Listed {
  int list;
  std::set<std::string> ids;
};

Listed runsIn(OfflineVault& vault) {
  Listed listed{vault.listsRead(), {}};
  const auto prefix = SCCRunStore::checkpointOf("").id.size();
  for (const SavedResource& saved : vault.list()) {
    const auto& checkpoint = saved.manifest.resource;
    if (checkpoint.surface != captures::kRunSurface) continue;
    listed.ids.insert(checkpoint.id.substr(std::min(prefix, checkpoint.id.size())));
  }
  return listed;
}

/// Then there is nothing left to lose. Throws for one that may be whole.
std::optional<SCCRunRecord> unlessDamaged(Outcome<std::optional<SCCRunRecord>> found) {
  try {
    return std::move(found).value();
  } catch (const OfflineError&) {
    return std::nullopt;
  } catch (const Json::exception&) {
    return std::nullopt;
  }
}

}  // namespace

ContentResource SCCRunStore::checkpointOf(const std::string& id) {
  return {.kind = captures::kKind, .id = "scc-job-" + id};
}

void SCCRunStore::ensureCurrent(const OfflineAccount& account, int period) const {
  with_.accounts.ensureCurrent(account);
  if (period != period_) throw OfflineError::accountChanged();
}

// Loading

Task<> SCCRunStore::ensureLoaded(OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  if (account_ && account_->generation == account.generation) co_return;
  if (!loading_ || loading_->ended() || loadingFor_ != account.generation) {
    reset();
    loadingFor_ = account.generation;
    loading_ = spawnShared([this, account, period = period_]() -> Task<> { co_await load(account, period); });
  }
  const auto loading = *loading_;
  const int period = period_;
  co_await loading;
  ensureCurrent(account, period);
}

Task<> SCCRunStore::load(OfflineAccount account, int period) {
  // Whoever reads beside a save gets what it replaces.
  const auto writes = writes_;
  for (const auto& [id, write] : writes) co_await endOf(write);

  std::map<std::string, SCCRunRecord> jobs;
  std::set<std::string> unread;
  const auto listed = co_await with_.vault.run(&runsIn);
  for (const auto& id : listed.ids) {
    auto found = co_await outcome(read(id, account));
    ensureCurrent(account, period);
    if (!found.succeeded()) {
      unread.insert(id);
      continue;
    }
    auto record = std::move(found).value();
    if (!record) continue;
    // An earlier version kept what searches had found, megabytes that every start would read again.
    if (record->dropMatches()) co_await outcome(save(id, *record, account));
    jobs.insert_or_assign(id, *std::move(record));
  }

  ensureCurrent(account, period);
  std::map<std::string, Json> published;
  for (const auto& [id, record] : jobs) published[id] = runSummary(record, account);
  jobs_ = std::move(jobs);
  published_ = std::move(published);
  unread_ = std::move(unread);
  list_ = listed.list;
  account_ = account;
}

Task<std::optional<SCCRunRecord>> SCCRunStore::read(std::string id, OfflineAccount account) const {
  auto stored = co_await with_.captures.readCapture(checkpointOf(id), account);
  co_return co_await onWorker([stored = std::move(stored), owner = account.ownerId]() mutable {
    return SCCRunRecord::fromStored(std::move(stored), owner);
  });
}

Task<> SCCRunStore::recoverUnread(OfflineAccount account) {
  co_await findUnread(account);
  const auto unread = unread_;
  for (const auto& id : unread) co_await outcome(readAgain(id, account));
}

Task<> SCCRunStore::recover(std::string id, OfflineAccount account) {
  if (jobs_.contains(id)) co_return;
  co_await findUnread(account);
  if (unread_.contains(id)) co_await readAgain(id, account);
}

/// The vault has another list once its folder was away, or has come back.
Task<> SCCRunStore::findUnread(OfflineAccount account) {
  const int period = period_;
  const auto listed =
      co_await outcome(with_.vault.run([known = list_](OfflineVault& vault) -> std::optional<Listed> {
        if (vault.listsRead() == known) return std::nullopt;
        return runsIn(vault);
      }));
  ensureCurrent(account, period);
  if (!listed.succeeded() || !listed.value()) co_return;
  list_ = listed.value()->list;
  unread_ = listed.value()->ids;
  for (const auto& [id, record] : jobs_) unread_.erase(id);
}

Task<> SCCRunStore::readAgain(std::string id, OfflineAccount account) {
  const int period = period_;
  auto found = co_await outcome(read(id, account));
  ensureCurrent(account, period);
  auto record = unlessDamaged(std::move(found));
  unread_.erase(id);
  if (!record || jobs_.contains(id)) co_return;
  auto summary = runSummary(*record, account);
  put(id, *std::move(record));
  publish(id, std::move(summary), account);
}

void SCCRunStore::reset() {
  ++period_;
  loading_.reset();
  account_.reset();
  jobs_.clear();
  published_.clear();
  unsaved_.clear();
  unread_.clear();
  for (const auto& listener : resetListeners_) listener();
}

void SCCRunStore::accountChanged() {
  if (!attempt([&] { with_.accounts.ensureCurrent(account_.value()); })) reset();
}

// Records

SCCRunRecord* SCCRunStore::find(const std::string& id) {
  const auto found = jobs_.find(id);
  return found == jobs_.end() ? nullptr : &found->second;
}

SCCRunRecord& SCCRunStore::require(const std::string& id) {
  auto* record = find(id);
  if (record == nullptr) throw OfflineError::notFound();
  return *record;
}

std::vector<std::string> SCCRunStore::ids() const {
  std::vector<std::string> all;
  for (const auto& [id, record] : jobs_) all.push_back(id);
  return all;
}

void SCCRunStore::put(const std::string& id, SCCRunRecord record) {
  jobs_.insert_or_assign(id, std::move(record));
}

void SCCRunStore::forget(const std::string& id) {
  jobs_.erase(id);
  published_.erase(id);
  unsaved_.erase(id);
  writes_.erase(id);
}

// Saving

Running<> SCCRunStore::persist(const std::string& id, const OfflineAccount& account) {
  std::optional<SCCRunRecord> record;
  if (SCCRunRecord* job = find(id)) {
    job->revise(with_.clock.date());
    trace("research run", job->stage());
    record = *job;
  }
  return writes_[id] = spawnLasting([=, this, previous = lastWrite(id), period = period_]() -> Task<> {
           if (previous) co_await endOf(*previous);
           if (!record) throw OfflineError::notFound();
           const auto saved = co_await outcome(save(id, *record, account));
           ensureCurrent(account, period);
           if (!jobs_.contains(id)) throw OfflineError::notFound();
           if (saved.succeeded()) {
             unsaved_.erase(id);
           } else {
             unsaved_.insert(id);
           }
           // One that has stopped must not seem to go on because the disk is full.
           if (saved.succeeded() || !record->goesOn()) publish(id, runSummary(*record, account), account);
           saved.value();
         });
}

Task<> SCCRunStore::save(std::string id, SCCRunRecord record, OfflineAccount account) const {
  with_.accounts.ensureCurrent(account);
  auto stored = co_await onWorker([record = std::move(record)] { return record.toStored(); });
  co_await with_.captures.saveAutomationCapture({std::move(stored), kTitle}, checkpointOf(id).id,
                                                captures::kRunSurface, account);
}

std::optional<Running<>> SCCRunStore::lastWrite(const std::string& id) const {
  const auto found = writes_.find(id);
  return found == writes_.end() ? std::nullopt : std::optional(found->second);
}

void SCCRunStore::forgetWrite(const std::string& id) { writes_.erase(id); }

Task<> SCCRunStore::saveUnsaved(OfflineAccount account) {
  const auto unsaved = unsaved_;
  for (const auto& id : unsaved) co_await endOf(persist(id, account));
}

// What the page sees

Json SCCRunStore::runSummary(const SCCRunRecord& record, const OfflineAccount& account) const {
  with_.accounts.ensureCurrent(account);
  const auto session = with_.fence.authorization();
  Json summary = record.summary();
  if (optionalText(summary, "ownerId") != account.ownerId || !session ||
      session->ownerId != account.ownerId) {
    throw OfflineError::accountChanged();
  }
  summary["generation"] = session->generation;
  return summary;
}

void SCCRunStore::publish(const std::string& id, Json summary, const OfflineAccount& account) {
  published_[id] = summary;
  const auto generation = summary.at("generation").get<std::int64_t>();
  notify(SCCRunChanged{std::move(summary), account.ownerId, generation});
}

bool SCCRunStore::isRunnable(const std::string& id) const {
  const auto published = published_.find(id);
  const auto job = jobs_.find(id);
  constexpr auto kQueued = SCCRunRecord::Status::queued;
  return published != published_.end() && SCCRunRecord::statusIn(published->second) == kQueued &&
         job != jobs_.end() && job->second.status() == kQueued;
}

}  // namespace velmor
