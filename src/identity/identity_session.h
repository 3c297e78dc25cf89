#pragma once

#include <optional>
#include <string>

#include "core/clock.h"
#include "core/task.h"
#include "identity/identity_tokens.h"
#include "platform/keyring.h"

namespace velmor {

/// What renews the tokens of a session.
struct SessionRenewal {
  std::string refreshToken;
  /// The device that the session began on; absent where the user pool remembers none.
  std::optional<std::string> deviceKey;
  /// The session began on the provider's own pages, which renew it too.
  bool hosted = false;
};

/// The session of the one signed-in person: the tokens in memory, and in the keyring only what renews
/// them. A keyring that gives no answer is `NativeAuthFailure::keychain` and changes nothing.
class IdentitySession {
 public:
  IdentitySession(OfflineKeyStore& keys, Clock& clock) : keys_(keys), clock_(clock) {}

  Task<> begin(SessionRenewal renewal, UserPoolTokens tokens);
  /// Over at once; then the keyring is told.
  Task<> end();

  /// None while nobody is signed in.
  Task<std::optional<SessionRenewal>> renewal();
  /// The tokens in hand, while they hold.
  std::optional<UserPoolTokens> tokens() const;
  /// Takes new tokens, and what renews them next, unless the session that `spent` belongs to is over; says
  /// whether. The keyring gets it in its own time: a locked one may ask the person first.
  bool renew(const std::string& spent, const SessionRenewal& renewal, UserPoolTokens tokens);
  /// Gives the keyring what it has refused, as a locked one does.
  void keep();

 private:
  Task<> store(SessionRenewal renewal);
  void take(SessionRenewal renewal, UserPoolTokens tokens);

  OfflineKeyStore& keys_;
  Clock& clock_;
  bool loaded_ = false;
  /// The keyring has what renews the session, or is about to get it.
  bool kept_ = true;
  std::optional<SessionRenewal> renewal_;
  std::optional<UserPoolTokens> tokens_;
  Clock::Instant expiry_;
};

}  // namespace velmor
