#pragma once

#include <optional>
#include <string>

#include "core/task.h"
#include "platform/keyring.h"

namespace velmor {

/// This computer as the user pool remembers it for one person. Who signs in from it again proves to know its
/// password, and is not asked for a code.
struct RememberedDevice {
  std::string key;
  std::string groupKey;
  std::string password;
};

/// Keeps them in the keyring, also while nobody is signed in.
class RememberedDevices {
 public:
  explicit RememberedDevices(OfflineKeyStore& keys) : keys_(keys) {}

  /// None as well when the keyring gives no answer: the person can still sign in as on a new device.
  Task<std::optional<RememberedDevice>> find(std::string userId);
  /// Throws `NativeAuthFailure::keychain`.
  Task<> keep(std::string userId, RememberedDevice device);
  /// Of the person who is named by the digest `sha256Hex(userId)`. Throws `KeyringUnavailable`.
  Task<> forget(std::string digest);

 private:
  OfflineKeyStore& keys_;
};

}  // namespace velmor
