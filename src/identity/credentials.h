#pragma once

#include <map>
#include <string>

#include "core/clock.h"
#include "core/json.h"

namespace velmor {

/// The signed-in user. `userId` is the owner id of everything bound to an account.
struct NativePrincipal {
  std::string userId;
  std::string username;
  bool operator==(const NativePrincipal&) const = default;
  Json payload() const;
};

/// Temporary cloud credentials.
struct NativeCredentials {
  std::string accessKeyId;
  std::string secretAccessKey;
  std::string sessionToken;
  Clock::Date expiration;
  bool operator==(const NativeCredentials&) const = default;
  Json payload() const;
};

/// Those of an identity: a signed-in person's, or a guest's.
struct NativeCredentialSnapshot {
  std::string identityId;
  bool isAuthenticated = false;
  NativeCredentials credentials;
  Json payload() const;
};

/// What a completed sign-in or a refresh yields.
struct NativeAuthTokens {
  std::string accessToken;
  std::string idToken;
  NativePrincipal principal;
  std::map<std::string, std::string> attributes;
};

}  // namespace velmor
