#pragma once

#include <optional>
#include <string>

#include "identity/cognito_configuration.h"
#include "identity/sign_in.h"

namespace velmor {

/// One sign-in on the provider's own pages. The pages end with a code at an address of ours; only the
/// holder of this object can turn that code into tokens, and only an answer with its `state` counts.
class HostedSignIn {
 public:
  HostedSignIn(NativeCognitoConfiguration configuration, NativeSignInProvider provider,
               std::optional<std::string> loginHint);

  /// Where the pages begin.
  std::string pageUrl() const;
  bool isAnswer(const std::string& address) const;
  /// Whether the pages gave up without saying which attempt they mean.
  bool isRefusal(const std::string& address) const;

  /// The form that fetches the tokens for an answer, at `tokenUrl`. Throws `IdentityClientError` when the
  /// answer is a refusal.
  std::string tokenForm(const std::string& answer) const;

  /// The page that makes a browser forget who signed in there.
  static std::string signOutUrl(const NativeCognitoConfiguration& configuration);

  static std::string tokenUrl(const NativeCognitoConfiguration& configuration);
  /// The form that renews the tokens later, at the same address.
  static std::string renewalForm(const NativeCognitoConfiguration& configuration,
                                 const std::string& refreshToken);

 private:
  NativeCognitoConfiguration configuration_;
  NativeSignInProvider provider_;
  std::optional<std::string> loginHint_;
  std::string state_;
  std::string verifier_;
};

}  // namespace velmor
