#pragma once

#include <functional>

#include "auth/auth_service.h"
#include "auth/cognito_auth_client.h"
#include "auth/sign_in_services.h"

namespace velmor {

/// Joins the session and the identity client for the sign-in screens.
class AccountSignIn : public SignInServices {
 public:
  AccountSignIn(NativeAuthService& auth, NativeCognitoAuthClient& identity,
                const NativeAuthSessionFence& fence, std::function<bool(const std::string& url)> openOutside)
      : auth_(auth), identity_(identity), fence_(fence), openOutside_(std::move(openOutside)) {}

  Task<EmailProgress> signIn(std::string email, std::string password, std::string flowID) override;
  Task<EmailProgress> confirmSignIn(std::string response, std::map<std::string, std::string> attributes,
                                    std::string flowID) override;
  void cancelPendingSignIn(const std::string& flowID) override { auth_.cancelPendingSignIn(flowID); }
  Task<NativeSessionSnapshot> signIn(NativeSignInProvider provider, Ref<GtkWindow> over) override;
  Task<NativeSessionSnapshot> changePassword(std::string oldPassword, std::string newPassword) override;

  Task<bool> signUp(std::string email, std::string password, std::string name) override;
  Task<> confirmSignUp(std::string email, std::string code) override;
  Task<> resendSignUpCode(std::string email) override;
  Task<> resetPassword(std::string email) override;
  Task<> confirmResetPassword(std::string email, std::string code, std::string newPassword) override;

  bool isCurrent(const NativeSessionSnapshot& session) const override;
  void openOutside(const std::string& url) override { openOutside_(url); }

 private:
  NativeAuthService& auth_;
  NativeCognitoAuthClient& identity_;
  const NativeAuthSessionFence& fence_;
  std::function<bool(const std::string&)> openOutside_;
};

}  // namespace velmor
