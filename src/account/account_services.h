#pragma once

#include "account/account_presenter.h"
#include "auth/auth_service.h"

namespace velmor {

/// What the account room brings to the program.
struct AccountServices {
  struct Collaborators {
    NativeBillingHTTP& http;
    NativeAuthService& auth;
    const NativeAuthSessionFence& fence;
    Clock& clock;
    std::function<bool(const std::string& url)> openOutside;
  };
  explicit AccountServices(const Collaborators& with);

  NativeAccountPresenter window;
};

}  // namespace velmor
