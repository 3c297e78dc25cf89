#pragma once

#include <optional>
#include <string>
#include <vector>

#include "auth/authentication_form.h"
#include "desktop/row.h"

namespace velmor {

/// What one step of signing in shows, from top to bottom.
struct AuthenticationScreen {
  struct Field {
    std::string id;
    std::string label;
    std::string placeholder;
    /// Where its text belongs; without it the text is the required attribute that `placeholder` names.
    std::string NativeAuthenticationForm::* text = nullptr;
    Row::Kind kind = Row::Kind::entry;
    Row::Purpose purpose = Row::Purpose::any;

    std::string& textIn(NativeAuthenticationForm& form) const;
  };

  struct Link {
    std::string id;
    std::string label;
    /// Where it leads; without one it asks for a new code.
    std::optional<NativeAuthenticationForm::Step> step;
  };

  std::string title;
  std::string prompt;
  bool providers = false;
  /// The address, to read only.
  bool email = false;
  std::vector<Field> fields;
  std::string submit;
  std::vector<Link> links;
};

AuthenticationScreen authenticationScreen(const NativeAuthenticationForm& form);

}  // namespace velmor
