#include "vault/offline_vault.h"

#include "core/identifiers.h"
#include "core/notifications.h"
#include "vault/references.h"

namespace velmor {

OfflineVault::OfflineVault(std::filesystem::path root, const MobileAccountCoordinator& accounts, Clock& clock,
                           Files& files)
    : folder_(std::move(root), files), accounts_(accounts), clock_(clock) {}

OfflineAccount OfflineVault::open() {
  closeAccount();
  const OfflineAccount account = accounts_.requireAccount();
  bool isAnother = !isOpen(account);
  // While nobody can tell, what is known still counts.
  attempt([&] { isAnother = isAnother || folder_.holdsAnother(account); });
  if (!isAnother) return account;
  const bool wasAway = opened_.has_value();
  forget();

  index_ = folder_.loadIndex(account);
  ++listsRead_[account.generation];
  index_.budget = folder_.loadBudget();
  folder_.createFolder(folder_.folderOf(account));
  opened_ = account;
  measureOthers();
  for (auto& [id, job] : index_.jobs) {
    if (!isActive(job)) continue;
    job.state = OfflineJob::State::interrupted;
    job.error = kStopped;
  }
  folder_.createEmptyFolder(folder_.pathOf(account, "staging"));
  saveIndex();
  folder_.sweepOrphans(account, index_);
  if (wasAway) notify(OfflineRoomMade{});
  return account;
}

int OfflineVault::listsRead() { return listsRead_[open().generation]; }

void OfflineVault::openFor(const OfflineAccount& account) {
  accounts_.ensureCurrent(account);
  // The account may have changed since, on the main loop.
  if (open().generation != account.generation) throw OfflineError::accountChanged();
}

bool OfflineVault::isOpen(const OfflineAccount& account) const {
  return opened_ && opened_->generation == account.generation;
}

void OfflineVault::closeAccount() {
  bool current = false;
  attempt([&] { current = isOpen(accounts_.requireAccount()); });
  if (!current) forget();
}

void OfflineVault::forget() {
  opened_.reset();
  index_ = {};
  reservations_.clear();
  replaced_.clear();
  hasUnsavedCache_ = hasUnsavedJobs_ = false;
}

void OfflineVault::putAside(const std::string& directoryName) { folder_.putAside(directoryName); }

void OfflineVault::removeFolder(const std::string& directoryName) {
  if (!isSha256Hex(directoryName)) throw OfflineError::unauthorized();
  if (opened_ && opened_->directoryName() == directoryName) forget();
  folder_.removeOwner(directoryName);
  if (opened_) measureOthers();
}

void OfflineVault::measureOthers() {
  otherAccountsBytes_ = folder_.otherAccountsBytes(*opened_);
  asideBytes_ = folder_.asideBytes();
}

void OfflineVault::saveIndex(std::vector<std::string> released, const std::string& incoming) {
  accounts_.ensureCurrent(*opened_);
  const Bytes sealed = sealIndex(released, incoming);
  if (hasUnsavedCache_) folder_.settle(folder_.pathOf(*opened_, "cache"));
  std::ranges::copy(replaced_, std::back_inserter(released));
  const auto removeReleased = [&] {
    for (const auto& file : released) folder_.removeUnused(folder_.pathOf(*opened_, file));
  };
  accounts_.ensureCurrent(*opened_);
  try {
    folder_.storeIndex(*opened_, sealed);
  } catch (const std::system_error& failure) {
    if (!isDiskFull(failure)) throw;
    removeReleased();
    folder_.retireIndex(*opened_);
    folder_.storeIndex(*opened_, sealed);
  }
  removeReleased();
  replaced_.clear();
  hasUnsavedCache_ = hasUnsavedJobs_ = false;
}

void OfflineVault::saveOrRestore(OfflineIndex before, std::vector<std::string> released,
                                 const std::string& incoming) {
  try {
    saveIndex(std::move(released), incoming);
  } catch (const std::system_error& failure) {
    index_ = std::move(before);
    // On a full disk files go before the index does without them.
    if (isDiskFull(failure)) attempt([&] { folder_.dropMissing(*opened_, index_); });
    throw;
  } catch (...) {
    index_ = std::move(before);
    throw;
  }
}

}  // namespace velmor
