#pragma once

#include <optional>
#include <string>

#include "core/clock.h"
#include "core/task.h"
#include "identity/identity_tokens.h"
#include "platform/keyring.h"

namespace velmor {

/// The session of the one signed-in person: the tokens in memory, and in the keyring only what renews
/// them. A keyring that gives no answer is `NativeAuthFailure::keychain` and changes nothing.
class IdentitySession {
 public:
  IdentitySession(OfflineKeyStore& keys, Clock& clock) : keys_(keys), clock_(clock) {}

  Task<> begin(std::string refreshToken, UserPoolTokens tokens);
  /// Over at once; then the keyring is told.
  Task<> end();

  /// None while nobody is signed in.
  Task<std::optional<std::string>> refreshToken();
  /// The tokens in hand, while they hold.
  std::optional<UserPoolTokens> tokens() const;
  /// Takes new tokens, unless the session that they were fetched for is over; says whether.
  bool renew(const std::string& refreshToken, UserPoolTokens tokens);

 private:
  OfflineKeyStore& keys_;
  Clock& clock_;
  bool loaded_ = false;
  std::optional<std::string> refreshToken_;
  std::optional<UserPoolTokens> tokens_;
  Clock::Date expiry_;
};

}  // namespace velmor
