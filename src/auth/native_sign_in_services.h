/*
 * Joins the interface of the sign-in screens to the authentication service, the identity client
 * and the session fence, and keeps no session state of its own. Whoever creates it supplies two
 * actions: one opens addresses outside, the other has unsaved documents closed before a sign-in.
 */
#pragma once

#include <functional>
#include <string>

#include "auth/auth_service.h"
#include "auth/sign_in_services.h"

namespace velmor {

/// Leads the sign-in screens to the program's own services.
class NativeSignInServices : public SignInServices {
 public:
  // The two services and the fence are kept by reference and must outlive this object; the two
  // functions are moved in.
  NativeSignInServices(NativeAuthService& service, NativeCognitoAuthClient& identity,
                       const NativeAuthSessionFence& fence,
                       std::function<void(const std::string& url)> openOutside,
                       AsyncFunction<bool()> closeUnsaved);

  Task<EmailProgress> signIn(std::string email, std::string password, std::string flowID) override;
  Task<EmailProgress> confirmSignIn(std::string response, std::map<std::string, std::string> attributes,
                                    std::string flowID) override;
  void cancelPendingSignIn(const std::string& flowID) override;
  Task<NativeSessionSnapshot> signIn(NativeSignInProvider provider, Ref<GtkWindow> over) override;
  Task<NativeSessionSnapshot> changePassword(std::string oldPassword, std::string newPassword) override;
  Task<bool> hasPassword() override { co_return co_await identity_.hasPassword(); }

  Task<bool> signUp(std::string email, std::string password, std::string name) override;
  Task<> confirmSignUp(std::string email, std::string code) override;
  Task<> resendSignUpCode(std::string email) override;
  Task<> resetPassword(std::string email) override;
  Task<> confirmResetPassword(std::string email, std::string code, std::string newPassword) override;

  bool isCurrent(const NativeSessionSnapshot& session) const override;
  void openOutside(const std::string& url) override { openOutside_(url); }

 private:
  Task<> leaveSession() const;

  NativeAuthService& service_;
  NativeCognitoAuthClient& identity_;
  const NativeAuthSessionFence& fence_;
  std::function<void(const std::string&)> openOutside_;
  // True lets the sign-in go on; false ends it as cancelled before the service is called.
  AsyncFunction<bool()> closeUnsaved_;
};

}  // namespace velmor
