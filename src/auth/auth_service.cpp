#include "auth/auth_service.h"

#include <utility>

namespace velmor {

NativeAuthService::NativeAuthService(NativeAuthSessionFence& fence, MobileAccountCoordinator& accounts,
                                     std::optional<NativePrincipal> owner)
    : fence_(fence), accounts_(accounts), owner_(std::move(owner)) {}

Task<NativeSessionSnapshot> NativeAuthService::localSession(std::optional<bool>) {
  if (!owner_) co_return NativeSessionSnapshot{};
  co_await accounts_.activateAccount(owner_->userId);
  fence_.update(0, owner_->userId);
  co_return NativeSessionSnapshot{.state = "offline", .principal = owner_};
}

// Without an identity client there are no tokens, so the session is never more than the remembered user.
Task<NativeSessionSnapshot> NativeAuthService::getSession(bool, std::optional<bool> offline) {
  auto snapshot = co_await localSession(offline);
  if (snapshot.principal) changes_.publish(snapshot);
  co_return snapshot;
}

Task<NativeSessionSnapshot> NativeAuthService::configure(std::optional<bool> offline) {
  co_return co_await getSession(false, offline);
}

}  // namespace velmor
