#pragma once

#include <chrono>
#include <string>

#include "core/json.h"

namespace velmor {

/// The user pool's tokens, as they came.
struct UserPoolTokens {
  std::string accessToken;
  std::string idToken;
};

/// What a token says. Its signature is not checked: tokens reach us from the provider itself, over TLS.
/// Throws `IdentityClientError` for a text that is no token.
Json tokenClaims(const std::string& token);

/// Throws `IdentityClientError` unless the tokens are this pool's, for this program and in their places,
/// and `NativeAuthFailure::sessionChanged` unless they are one person's.
void requireOwnTokens(const UserPoolTokens& tokens, const std::string& issuer, const std::string& clientId);

/// How long fresh tokens hold, counted from now: the device's own clock may be wrong.
std::chrono::seconds lifetime(const UserPoolTokens& tokens);

}  // namespace velmor
