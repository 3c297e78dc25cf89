#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace velmor {

/// The providers whose own pages sign a person in.
enum class NativeSignInProvider { google, apple };

/// From the page's word for it, "Google" or "Apple"; none for any other text.
std::optional<NativeSignInProvider> signInProvider(std::string_view name);

/// A further question of the identity provider before the sign-in is complete.
struct NativeAuthChallenge {
  std::string name;  // "SMS_MFA", "SOFTWARE_TOKEN_MFA", "OTP" or "NEW_PASSWORD_REQUIRED"
  /// The account attributes that the answer must supply.
  std::vector<std::string> requiredAttributes;
  /// Where a code was sent.
  std::optional<std::string> destination;
};

/// Signed in when no challenge is left.
struct NativeAuthSignInResult {
  std::optional<NativeAuthChallenge> challenge;
  bool signedIn() const { return !challenge; }
};

}  // namespace velmor
