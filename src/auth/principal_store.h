#pragma once

#include <map>
#include <optional>
#include <string>

#include "auth/session.h"
#include "core/task.h"
#include "platform/keyring.h"

namespace velmor {

/// Keeps the last verified user and the logout lock in the keyring. Every operation throws
/// `NativeAuthFailure::keychain` when the keyring gives no answer. Calls must not overlap.
class AuthPrincipalStore {
 public:
  explicit AuthPrincipalStore(OfflineKeyStore& keys) : keys_(keys) {}

  /// None when no user is kept. Throws `Json::exception` for an item that is no user.
  Task<std::optional<NativePrincipal>> load();
  Task<> save(NativePrincipal principal);
  Task<> remove();

  Task<bool> logoutLocked();
  Task<> setLogoutLocked(bool locked);

 private:
  using Value = std::optional<Bytes>;
  Task<Value> read(std::string item);
  /// No value removes the item.
  Task<> write(std::string item, Value value);

  OfflineKeyStore& keys_;
  /// What the items certainly hold, so that the token refreshes of a day don't write the same again.
  std::map<std::string, Value> known_;
};

}  // namespace velmor
