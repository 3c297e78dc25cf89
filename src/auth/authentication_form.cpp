/*
 * Finds a step by its name in a table that follows the order of the enum.
 */
#include "auth/authentication_form.h"

#include <algorithm>
#include <array>

namespace velmor {

NativeAuthenticationForm::Step NativeAuthenticationForm::stepNamed(std::string_view name) {
  // The index becomes the step: "recover" stands at 3, the value of `Step::recover`.
  static constexpr std::array<std::string_view, 8> kNames = {
      "signIn",          "signUp",    "confirmSignUp", "recover",
      "confirmRecovery", "challenge", "newPassword",   "changePassword"};
  const auto* found = std::ranges::find(kNames, name);
  return found == kNames.end() ? Step::signIn : static_cast<Step>(found - kNames.begin());
}

}  // namespace velmor
