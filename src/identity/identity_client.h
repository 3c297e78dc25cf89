#pragma once

#include <map>
#include <optional>
#include <string>

#include "core/task.h"
#include "desktop/web_sign_in.h"
#include "identity/cognito_configuration.h"
#include "identity/credentials.h"
#include "identity/identity_tokens.h"
#include "identity/sign_in.h"

namespace velmor {

/// The provider's question after a step of a sign-in, in its own words.
struct IdentityChallenge {
  std::string name;
  std::map<std::string, std::string> parameters;
};

/// Speaks with the identity provider and keeps the session of one person. Failures of the provider are
/// `IdentityClientError`; a keyring that gives no answer is `NativeAuthFailure::keychain`. Nothing but
/// `forget` may be called before `configure`.
class IdentityClient {
 public:
  virtual ~IdentityClient() = default;

  virtual void configure(const NativeCognitoConfiguration& configuration) = 0;

  /// Whether the account needs no confirmation code.
  virtual Task<bool> signUp(std::string username, std::string password,
                            std::map<std::string, std::string> attributes) = 0;
  virtual Task<> confirmSignUp(std::string username, std::string code) = 0;
  virtual Task<> resendSignUpCode(std::string username) = 0;

  /// No challenge means signed in.
  virtual Task<std::optional<IdentityChallenge>> signIn(std::string username, std::string password) = 0;
  /// Answers the challenge of the latest sign-in. A refused answer leaves it open.
  virtual Task<std::optional<IdentityChallenge>> confirmSignIn(
      std::string answer, std::map<std::string, std::string> attributes) = 0;
  /// Signs in on the provider's own pages, shown over the window.
  virtual Task<> signInWithWebUI(NativeSignInProvider provider, std::optional<std::string> loginHint,
                                 Ref<GtkWindow> parent) = 0;

  /// None while nobody is signed in.
  virtual Task<std::optional<UserPoolTokens>> fetchTokens(bool forceRefresh) = 0;
  /// Temporary credentials, those of a guest while nobody is signed in.
  virtual Task<NativeCredentialSnapshot> fetchCredentials(bool forceRefresh) = 0;

  virtual Task<> resetPassword(std::string username) = 0;
  virtual Task<> confirmResetPassword(std::string username, std::string newPassword, std::string code) = 0;
  virtual Task<> updatePassword(std::string oldPassword, std::string newPassword) = 0;
  /// Whether there is one to update: whoever signed in with Google or Apple has none here.
  virtual Task<bool> hasPassword() = 0;

  /// Forgets the session, also in the person's own browser if it began there, then tells the provider for a
  /// few seconds at most. Throws if the session could not be deleted here or, when `global`, if the provider
  /// did not end the person's other sessions.
  virtual Task<> signOut(bool global) = 0;
  /// Deletes the stored session without telling the provider.
  virtual Task<> forget() = 0;
};

}  // namespace velmor
