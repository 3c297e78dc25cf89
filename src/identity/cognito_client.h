#pragma once

#include <optional>
#include <string>

#include "identity/hosted_sign_in.h"
#include "identity/identity_client.h"
#include "identity/identity_provider.h"
#include "identity/identity_session.h"
#include "identity/remembered_device.h"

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
      : provider_(http), session_(keys, clock), devices_(keys), pages_(pages), clock_(clock) {}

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
  Task<bool> hasPassword() override;

  Task<> signOut(bool global) override;
  Task<> forget() override;

 private:
  /// The question that a sign-in waits with.
  struct Pending {
    std::string challenge;
    std::string session;
    std::string userId;
    std::optional<RememberedDevice> device;
  };
  struct Renewed {
    SessionRenewal renewal;
    UserPoolTokens tokens;
  };

  const NativeCognitoConfiguration& configuration() const;
  Task<Json> userPool(std::string operation, Json question);
  Task<Json> identityPool(std::string operation, Json question);
  /// The answer of the provider's own pages to a form, in the words of the user pool's.
  Task<Json> hostedTokens(std::string form);
  UserPoolTokens ownTokens(const Json& result) const;

  Task<std::optional<IdentityChallenge>> signInFrom(bool knownDevice, std::string username,
                                                    std::string password);
  Task<Json> answerChallenge(Pending pending, Json answers);
  Task<std::optional<IdentityChallenge>> proceed(Json reply, Pending answered);
  Task<Json> proveDevice(Pending pending);
  Task<RememberedDevice> confirmDevice(Json offered, std::string accessToken, std::string userId);
  Task<> begin(SessionRenewal renewal, UserPoolTokens tokens);

  Task<UserPoolTokens> renewSession(SessionRenewal renewal);
  Task<Renewed> renewed(SessionRenewal renewal);
  Task<Json> askForRenewal(SessionRenewal renewal);
  Task<> endAtProvider(bool global, SessionRenewal renewal, std::optional<UserPoolTokens> tokens);
  Task<> endEverywhere(SessionRenewal& renewal, std::optional<UserPoolTokens> tokens);
  Task<> revoke(SessionRenewal renewal);
  /// Without it the next person who continues with Google in the same browser would be this one, unasked.
  WebSignIn::SignOut signOutPage() const;

  IdentityProvider provider_;
  IdentitySession session_;
  std::optional<Running<UserPoolTokens>> renewing_;
  RememberedDevices devices_;
  Pages pages_;
  Clock& clock_;
  std::optional<NativeCognitoConfiguration> configuration_;
  std::optional<Pending> pending_;
};

}  // namespace velmor
