#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

#include "core/json.h"
#include "core/spawn.h"
#include "core/task.h"
#include "core/turns.h"
#include "platform/crypto.h"
#include "platform/keyring.h"

namespace velmor {

struct MobileAccountChanged {};
struct OfflineJobChanged {
  Json job;
};
/// Something was removed, more may be kept, or the vault's folder was away: downloads that wait may go on.
struct OfflineRoomMade {};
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
/// `requireAccount` and `ensureCurrent` may be called from any thread, the rest on the main loop.
class MobileAccountCoordinator {
 public:
  /// Runs when the keyring certainly has no key of an owner and before a new one exists, so it is called
  /// again should the program end in between. Files in the owner's folder open only with the missing key: put
  /// them aside. Its failure fails the activation.
  using BeforeNewKey = AsyncFunction<void(std::string directoryName)>;

  explicit MobileAccountCoordinator(OfflineKeyStore& keys, BeforeNewKey beforeNewKey = {})
      : keys_(keys), beforeNewKey_(std::move(beforeNewKey)) {}

  /// Makes the owner the active account; any other one ends at once, also if this fails. Joins a running
  /// activation of the same owner. Throws `KeyringUnavailable`, and `OfflineError::accountChanged` when a
  /// deactivation or another owner's activation came meanwhile.
  Task<> activateAccount(std::string ownerId);
  void deactivate();
  /// Deletes the key of the owner whose folder name this is, and ends their account if it is active.
  /// Throws `KeyringUnavailable`.
  Task<> removeKey(std::string digest);

  /// Throws `OfflineError::locked` when no account is active.
  OfflineAccount requireAccount() const;
  /// Throws `OfflineError::accountChanged` unless this very account is still active.
  void ensureCurrent(const OfflineAccount& account) const;

 private:
  /// The account that is active or on its way to be.
  struct Activation {
    std::string ownerId;
    std::string generation;
    Running<> work;
  };

  Task<> activate(std::string ownerId, std::string generation);
  Task<SymmetricKey> keyOf(std::string directoryName);
  void requireWanted(const std::string& generation) const;
  void publish(std::optional<OfflineAccount> account);

  OfflineKeyStore& keys_;
  BeforeNewKey beforeNewKey_;
  Turns turns_;  // Activations and key removals run one at a time.
  std::optional<Activation> activation_;

  mutable std::mutex mutex_;
  std::optional<OfflineAccount> current_;
};

}  // namespace velmor
