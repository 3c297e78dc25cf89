#pragma once

#include <optional>
#include <string>

#include "identity/hosted_sign_in.h"
#include "identity/identity_client.h"
#include "identity/identity_provider.h"
#include "identity/identity_session.h"

namespace velmor {

/// The identity client for Amazon Cognito: user pools by SRP, identity pools, and the hosted pages.
class CognitoClient : public IdentityClient {
 public:
  /// What shows each provider's pages: some refuse a view inside another program.
  struct Pages {
    WebSignIn& google;
    WebSignIn& apple;
  };

  CognitoClient(HttpClient& http, OfflineKeyStore& keys, Pages pages, Clock& clock = Clock::system())
      : provider_(http), session_(keys, clock), pages_(pages), clock_(clock) {}

  void configure(const NativeCognitoConfiguration& configuration) override { configuration_ = configuration; }

  Task<bool> signUp(std::string username, std::string password,
                    std::map<std::string, std::string> attributes) override;
  Task<> confirmSignUp(std::string username, std::string code) override;
  Task<> resendSignUpCode(std::string username) override;

  Task<std::optional<IdentityChallenge>> signIn(std::string username, std::string password) override;
  Task<std::optional<IdentityChallenge>> confirmSignIn(
      std::string answer, std::map<std::string, std::string> attributes) override;
  Task<> signInWithWebUI(NativeSignInProvider provider, std::optional<std::string> loginHint,
                         Ref<GtkWindow> parent) override;

  Task<std::optional<UserPoolTokens>> fetchTokens(bool forceRefresh) override;
  Task<NativeCredentialSnapshot> fetchCredentials(bool forceRefresh) override;

  Task<> resetPassword(std::string username) override;
  Task<> confirmResetPassword(std::string username, std::string newPassword, std::string code) override;
  Task<> updatePassword(std::string oldPassword, std::string newPassword) override;

  Task<> signOut(bool global) override;
  Task<> forget() override;

 private:
  /// The question that a sign-in waits with.
  struct Pending {
    std::string challenge;
    std::string session;
    std::string userId;
  };

  const NativeCognitoConfiguration& configuration() const;
  Task<Json> userPool(std::string operation, Json question);
  Task<Json> identityPool(std::string operation, Json question);
  Task<Json> answerChallenge(Pending pending, Json answers);
  Task<std::optional<IdentityChallenge>> proceed(Json reply, std::string userId);
  Task<> begin(std::string refreshToken, UserPoolTokens tokens);
  Task<UserPoolTokens> refreshed(std::string refreshToken);
  Task<> endAtProvider(bool global, std::string refreshToken, std::optional<UserPoolTokens> tokens);
  Task<> endEverywhere(std::string refreshToken, std::optional<UserPoolTokens> tokens);

  IdentityProvider provider_;
  IdentitySession session_;
  Pages pages_;
  Clock& clock_;
  std::optional<NativeCognitoConfiguration> configuration_;
  std::optional<Pending> pending_;
};

}  // namespace velmor
