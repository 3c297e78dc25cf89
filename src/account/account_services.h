/*
 * Bundles the key store, the erasure monitor and the account window's presenter, all built from
 * one set of collaborators.
 */
#pragma once

#include "account/account_presenter.h"
#include "account/erasure_monitor.h"
#include "auth/auth_service.h"

namespace velmor {

/// What the account room brings to the program.
struct AccountServices {
  struct Collaborators {
    NativeBillingHTTP& http;
    NativeAuthService& auth;
    const NativeAuthSessionFence& fence;
    Clock& clock;
    const OfflineKeychain& keys;
    std::function<bool(const std::string& url)> openOutside;
    AsyncFunction<bool()> closeUnsaved;
  };
  explicit AccountServices(const Collaborators& with);

  // Stays declared before the monitor, which is built from it; members are constructed in this
  // order.
  OfflineKeychain proofKeys;
  NativeErasureMonitor erasures;
  NativeAccountPresenter window;
};

}  // namespace velmor
