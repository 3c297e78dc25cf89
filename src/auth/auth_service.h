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
  NativeAuthService(NativeAuthSessionFence& fence, MobileAccountCoordinator& accounts)
      : fence_(fence), accounts_(accounts) {}

  /// What is known on this device, without the network. `offline` says what the caller knows of it.
  Task<NativeSessionSnapshot> localSession(std::optional<bool> offline = {});
  Task<NativeSessionSnapshot> configure(std::optional<bool> offline = {});
  Task<NativeSessionSnapshot> getSession(bool forceRefresh = false, std::optional<bool> offline = {});

 private:
  NativeAuthSessionFence& fence_;
  MobileAccountCoordinator& accounts_;
};

}  // namespace velmor
