#pragma once

#include <cstdint>
#include <string>

#include "auth/session_fence.h"
#include "core/notifications.h"
#include "core/outcome.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// The person wants to see the research runs, which the page of this session shows.
struct ComputerUseRequested {
  std::string ownerId;
  std::int64_t generation;
};

/// Does nothing while the account is locked.
inline void requestComputerUse(const NativeAuthSessionFence& fence,
                               const MobileAccountCoordinator& accounts) {
  const auto session = fence.authorization();
  attempt([&] {
    if (session && accounts.requireAccount().ownerId == session->ownerId) {
      notify(ComputerUseRequested{session->ownerId, session->generation});
    }
  });
}

}  // namespace velmor
