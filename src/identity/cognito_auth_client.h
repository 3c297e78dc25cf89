#pragma once

#include <map>
#include <optional>
#include <string>

#include "core/task.h"
#include "identity/identity_client.h"
#include "identity/sign_in.h"

namespace velmor {

/// The one way to the identity client: checks what a person typed before anything is sent, and gives
/// answers and refusals as the records and failures of the sign-in screens. Each operation that takes a
/// configuration sets the client up first; only the first configuration counts, and another one fails with
/// `NativeAuthFailure::configurationMissing`. Refusals are `NativeAuthUIError`, except from `signOut`.
/// Cancelling the caller drops an answer that still arrives.
class NativeCognitoAuthClient {
 public:
  explicit NativeCognitoAuthClient(IdentityClient& client) : client_(client) {}

  void configure(const NativeCognitoConfiguration& configuration);

  /// Whether the account needs no confirmation code.
  Task<bool> signUp(std::string email, std::string password, std::string name,
                    NativeCognitoConfiguration configuration);
  Task<> confirmSignUp(std::string email, std::string code, NativeCognitoConfiguration configuration);
  Task<> resendSignUpCode(std::string email, NativeCognitoConfiguration configuration);

  Task<NativeAuthSignInResult> signIn(std::string email, std::string password,
                                      NativeCognitoConfiguration configuration);
  Task<NativeAuthSignInResult> confirmSignIn(NativeAuthChallenge challenge, std::string response,
                                             std::map<std::string, std::string> attributes,
                                             NativeCognitoConfiguration configuration);
  /// Shows the provider's page over the presenter's window; its session is read with `fetchTokens`.
  Task<> signInWithWebUI(NativeSignInProvider provider, NativeCognitoConfiguration configuration,
                         Ref<GtkWindow> presenter, std::optional<std::string> loginHint);

  /// None while nobody is signed in.
  Task<std::optional<NativeAuthTokens>> fetchTokens(bool forceRefresh);
  Task<NativeCredentialSnapshot> fetchCredentials(bool forceRefresh);

  /// An address without an account ends like one with an account.
  Task<> resetPassword(std::string email, NativeCognitoConfiguration configuration);
  Task<> confirmResetPassword(std::string email, std::string code, std::string newPassword,
                              NativeCognitoConfiguration configuration);
  Task<> updatePassword(std::string oldPassword, std::string newPassword,
                        NativeCognitoConfiguration configuration);
  Task<bool> hasPassword() { co_return co_await client_.hasPassword(); }

  /// Ends within a few seconds. Before the first set-up only the stored session is deleted.
  Task<> signOut(bool global = false);

 private:
  IdentityClient& client_;
  std::optional<std::string> binding_;
};

}  // namespace velmor
