#pragma once

#include <optional>
#include <string>
#include <vector>

#include "identity/sign_in.h"

namespace velmor {

/// What a person typed, checked before anything is sent. Nothing is trimmed or rewritten. The rules throw
/// `NativeAuthFailure::invalidInput` with the word for their field.
struct NativeAuthInputPolicy {
  static void validateEmail(const std::string& email);
  static void validatePassword(const std::string& password);
  static void validateCode(const std::string& code);

  /// The hint to send, if any. Apple takes none.
  static std::optional<std::string> loginHint(const std::optional<std::string>& hint,
                                              NativeSignInProvider provider);

  /// The names in the provider's list, a JSON text. A malformed list is the provider's fault and not the
  /// person's: it throws `NativeAuthFailure::configurationMissing`.
  static std::vector<std::string> requiredAttributes(const std::optional<std::string>& list);
};

}  // namespace velmor
