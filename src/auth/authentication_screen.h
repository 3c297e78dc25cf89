#pragma once

#include <optional>
#include <string>
#include <vector>

#include "auth/authentication_form.h"

namespace velmor {

/// What one step of signing in shows, from top to bottom. Widgets carry the names given here.
struct AuthenticationScreen {
  struct Field {
    enum class Kind { text, name, email, code, password };

    std::string id;
    std::string label;
    std::string placeholder;
    Kind kind;
    /// Where its text belongs; without it the text is the required attribute that `placeholder` names.
    std::string NativeAuthenticationForm::* text = nullptr;

    std::string& textIn(NativeAuthenticationForm& form) const;
    bool operator==(const Field&) const = default;
  };

  struct Link {
    std::string id;
    std::string label;
    /// Where it leads; without one it asks for a new code.
    std::optional<NativeAuthenticationForm::Step> step;
    bool operator==(const Link&) const = default;
  };

  std::string title;
  std::string prompt;
  bool providers = false;
  /// The address, to read only.
  bool email = false;
  std::vector<Field> fields;
  std::string submit;
  std::vector<Link> links;
  bool operator==(const AuthenticationScreen&) const = default;
};

AuthenticationScreen authenticationScreen(const NativeAuthenticationForm& form);

}  // namespace velmor
