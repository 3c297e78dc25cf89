#pragma once

#include <optional>

#include "auth/session.h"
#include "auth/session_fence.h"
#include "core/shared.h"
#include "core/task.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// Owns the session: who is signed in, with which tokens, under which generation.
class NativeAuthService : public Shared<NativeAuthService> {
 public:
  /// `owner` is remembered as the signed-in user; none means signed out.
  NativeAuthService(NativeAuthSessionFence& fence, MobileAccountCoordinator& accounts,
                    std::optional<NativePrincipal> owner = {});

  /// What is known on this device, without the network. `offline` says what the caller knows of it.
  Task<NativeSessionSnapshot> localSession(std::optional<bool> offline = {});
  Task<NativeSessionSnapshot> configure(std::optional<bool> offline = {});
  Task<NativeSessionSnapshot> getSession(bool forceRefresh = false, std::optional<bool> offline = {});

 private:
  NativeAuthSessionFence& fence_;
  MobileAccountCoordinator& accounts_;
  std::optional<NativePrincipal> owner_;
  NativeSessionChanges changes_;
};

}  // namespace velmor
