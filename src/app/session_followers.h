#pragma once

#include "auth/session_listener.h"
#include "updates/native_updates.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// Passes on what happens to the session to the services that are built after it.
class SessionFollowers : public SessionListener {
 public:
  SessionFollowers(NativeUpdates& updates, MobileAccountCoordinator& accounts)
      : updates_(updates), accounts_(accounts) {}

  void signInBegan() override { updates_.cancelCheck(); }
  void sessionEnded(std::optional<std::string>, std::int64_t) override { updates_.sessionEnded(); }
  Task<> removeAccount(std::string digest) override { co_await accounts_.removeKey(std::move(digest)); }

 private:
  NativeUpdates& updates_;
  MobileAccountCoordinator& accounts_;
};

}  // namespace velmor
