#pragma once

#include <optional>

#include "auth/install_marker.h"
#include "auth/principal_store.h"

namespace velmor {

/// What the next launch will know of the session. The keyring may refuse any write, or ask the person first;
/// until it has taken the end of a session the install marker is away, so that the next launch signs out
/// first and never opens a session that ended here or was reported as failed. Calls must not overlap.
class SavedSession {
 public:
  struct State {
    std::optional<NativePrincipal> principal;
    bool locked = false;
  };

  SavedSession(OfflineKeyStore& keys, const std::filesystem::path& dataFolder)
      : store_(keys), marker_(dataFolder) {}

  /// What the last run left. A first launch, and a remembered user that is unreadable, sign out first.
  Task<State> load();
  Task<> remember(NativePrincipal principal);
  Task<> forget();
  /// What `forget` does first. Alone it may overlap with other calls, which the keyring can hold up.
  Task<> doubt() { co_await marker_.remove(); }

 private:
  Task<> unlock(NativePrincipal principal);

  AuthPrincipalStore store_;
  NativeAuthInstallMarker marker_;
};

}  // namespace velmor
