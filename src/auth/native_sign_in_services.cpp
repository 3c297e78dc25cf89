/*
 * Hands what the sign-in screens ask for to one of two services. Both ways of signing in first
 * have the open documents closed through `leaveSession`, and get no further when that is refused.
 * Sign-ins, their challenges and password changes go to the authentication service, while account
 * creation and password reset go to the identity client, with the configuration loaded anew for
 * each call. `isCurrent` asks the fence, so it answers without waiting for either service.
 */
#include "auth/native_sign_in_services.h"

#include <utility>

#include "identity/ui_error.h"

namespace velmor {

NativeSignInServices::NativeSignInServices(NativeAuthService& service, NativeCognitoAuthClient& identity,
                                           const NativeAuthSessionFence& fence,
                                           std::function<void(const std::string&)> openOutside,
                                           AsyncFunction<bool()> closeUnsaved)
    : service_(service),
      identity_(identity),
      fence_(fence),
      openOutside_(std::move(openOutside)),
      closeUnsaved_(std::move(closeUnsaved)) {}

/// Whoever signs in ends the session that may still last, and its documents close.
Task<> NativeSignInServices::leaveSession() const {
  // A refusal is thrown rather than returned, so neither `signIn` goes on to call the service.
  if (!co_await closeUnsaved_()) throw NativeAuthUIError("UserCancelledException");
}

Task<SignInServices::EmailProgress> NativeSignInServices::signIn(std::string email, std::string password,
                                                                 std::string flowID) {
  co_await leaveSession();
  co_return co_await service_.signIn(std::move(email), std::move(password), std::move(flowID));
}

Task<SignInServices::EmailProgress> NativeSignInServices::confirmSignIn(
    std::string response, std::map<std::string, std::string> attributes, std::string flowID) {
  // The documents are not asked about again here: the `signIn` that led to the challenge has
  // already had them closed.
  co_return co_await service_.confirmSignIn(std::move(response), std::move(attributes), std::move(flowID));
}

void NativeSignInServices::cancelPendingSignIn(const std::string& flowID) {
  service_.cancelPendingSignIn(flowID);
}

Task<NativeSessionSnapshot> NativeSignInServices::signIn(NativeSignInProvider provider, Ref<GtkWindow> over) {
  co_await leaveSession();
  // The empty argument stands where the page's own sign-in passes its login hint.
  co_return co_await service_.signIn(provider, {}, std::move(over));
}

Task<NativeSessionSnapshot> NativeSignInServices::changePassword(std::string oldPassword,
                                                                 std::string newPassword) {
  co_return co_await service_.changePassword(std::move(oldPassword), std::move(newPassword));
}

Task<bool> NativeSignInServices::signUp(std::string email, std::string password, std::string name) {
  co_return co_await identity_.signUp(std::move(email), std::move(password), std::move(name),
                                      NativeCognitoConfiguration::load());
}

Task<> NativeSignInServices::confirmSignUp(std::string email, std::string code) {
  co_await identity_.confirmSignUp(std::move(email), std::move(code), NativeCognitoConfiguration::load());
}

Task<> NativeSignInServices::resendSignUpCode(std::string email) {
  co_await identity_.resendSignUpCode(std::move(email), NativeCognitoConfiguration::load());
}

Task<> NativeSignInServices::resetPassword(std::string email) {
  co_await identity_.resetPassword(std::move(email), NativeCognitoConfiguration::load());
}

Task<> NativeSignInServices::confirmResetPassword(std::string email, std::string code,
                                                  std::string newPassword) {
  co_await identity_.confirmResetPassword(std::move(email), std::move(code), std::move(newPassword),
                                          NativeCognitoConfiguration::load());
}

bool NativeSignInServices::isCurrent(const NativeSessionSnapshot& session) const {
  // Generation and user must both match: a snapshot from generation 3 is out of date once the
  // fence is at 4, even if the same user has signed in again. Without a principal the answer is
  // no, and that test comes first because the user id is read through it.
  return session.principal && fence_.isCurrent(session.generation, session.principal->userId);
}

}  // namespace velmor
