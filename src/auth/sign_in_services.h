#pragma once

#include <gtk/gtk.h>

#include <map>
#include <string>
#include <variant>

#include "auth/session.h"
#include "core/task.h"
#include "identity/sign_in.h"
#include "platform/gobject.h"

namespace velmor {

/// What the sign-in screens need from the rest of the program. Failures are those of the authentication
/// service and the identity client.
class SignInServices {
 public:
  /// Signed in, or what the person must answer next.
  using EmailProgress = std::variant<NativeSessionSnapshot, NativeAuthChallenge>;

  virtual ~SignInServices() = default;

  /// `flowID` names the form, which alone may answer or drop the challenge.
  virtual Task<EmailProgress> signIn(std::string email, std::string password, std::string flowID) = 0;
  virtual Task<EmailProgress> confirmSignIn(std::string response,
                                            std::map<std::string, std::string> attributes,
                                            std::string flowID) = 0;
  virtual void cancelPendingSignIn(const std::string& flowID) = 0;
  /// Shows the provider's page over the window.
  virtual Task<NativeSessionSnapshot> signIn(NativeSignInProvider provider, Ref<GtkWindow> over) = 0;
  virtual Task<NativeSessionSnapshot> changePassword(std::string oldPassword, std::string newPassword) = 0;
  /// Whether there is one to change: whoever signed in with Google or Apple has none here.
  virtual Task<bool> hasPassword() = 0;

  /// Whether the account needs no confirmation code.
  virtual Task<bool> signUp(std::string email, std::string password, std::string name) = 0;
  virtual Task<> confirmSignUp(std::string email, std::string code) = 0;
  virtual Task<> resendSignUpCode(std::string email) = 0;
  virtual Task<> resetPassword(std::string email) = 0;
  virtual Task<> confirmResetPassword(std::string email, std::string code, std::string newPassword) = 0;

  /// Whether the session still is the program's.
  virtual bool isCurrent(const NativeSessionSnapshot& session) const = 0;
  /// Opens a page of the service in the person's browser.
  virtual void openOutside(const std::string& url) = 0;
};

}  // namespace velmor
