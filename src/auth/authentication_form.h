#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "identity/sign_in.h"

namespace velmor {

/// What the sign-in screens show and what the person has typed into them.
struct NativeAuthenticationForm {
  enum class Step {
    signIn,
    signUp,
    confirmSignUp,
    recover,
    confirmRecovery,
    challenge,
    newPassword,
    changePassword
  };
  /// By the name of the step, as the page gives it; `signIn` for any other text.
  static Step stepNamed(std::string_view name);

  Step step = Step::signIn;
  std::string email;
  std::string password;  // The new one, where one is chosen.
  std::string confirmation;
  std::string previousPassword;
  std::string name;
  std::string code;
  /// What the challenge asks for besides, by the attribute's name.
  std::map<std::string, std::string> requiredAttributes;
  std::optional<NativeAuthChallenge> challenge;
  /// For the person: what went wrong, or what to do next.
  std::optional<std::string> message;
  /// Which text the message finds fault with, if it is about one.
  std::string NativeAuthenticationForm::* refused = nullptr;
  bool busy = false;
};

}  // namespace velmor
