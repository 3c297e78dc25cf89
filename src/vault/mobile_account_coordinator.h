#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

#include "core/completion.h"
#include "core/json.h"
#include "core/shared.h"
#include "core/spawn.h"
#include "core/task.h"
#include "platform/crypto.h"
#include "platform/keyring.h"

namespace velmor {

struct MobileAccountChanged {};
struct OfflineJobChanged {
  Json job;
};
struct AccountErased {
  std::string ownerId;
};

/// The unlocked offline identity: a snapshot that stays valid as data after the account has moved on.
struct OfflineAccount {
  std::string ownerId;
  /// New whenever an owner who was not active becomes active.
  std::string generation;
  SymmetricKey key;

  /// The owner's folder name, the SHA-256 of the owner id.
  std::string directoryName() const { return sha256Hex(ownerId); }
};

/// Knows the one active offline account and keeps every owner's key in the keyring. Whoever touches
/// account data takes the account first and asks `ensureCurrent` after each await and before each write.
class MobileAccountCoordinator : public Shared<MobileAccountCoordinator> {
 public:
  explicit MobileAccountCoordinator(OfflineKeyStore& keys) : keys_(keys) {}

  /// Makes the owner the active account, with a new key if the keyring certainly has none. Main loop only.
  /// Joins a running activation of the same owner; a deactivation meanwhile wins and makes it fail with
  /// `OfflineError::accountChanged`.
  Task<> activateAccount(std::string ownerId);
  void deactivate();
  /// Deletes the key of the owner whose folder name this is.
  Task<> removeKey(std::string digest);

  /// Throws `OfflineError::locked` when no account is active. Any thread.
  OfflineAccount requireAccount() const;
  /// Throws `OfflineError::accountChanged` unless this very account is still active. Any thread.
  void ensureCurrent(const OfflineAccount& account) const;

 private:
  OfflineKeyStore& keys_;
  mutable std::mutex mutex_;
  std::optional<OfflineAccount> current_;
};

/// For `bound`: holds a step to the account it started with.
struct AccountGuard {
  const MobileAccountCoordinator& accounts;
  OfflineAccount account;
  void requireCurrent() const { accounts.ensureCurrent(account); }
};

}  // namespace velmor
