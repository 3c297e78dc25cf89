#include "app/account_sign_in.h"

#include "auth/cognito_configuration.h"
#include "platform/keyring.h"

namespace velmor {
namespace {

/// Read each time: nothing is signed in with a configuration that has become unreadable.
NativeCognitoConfiguration configuration() { return NativeCognitoConfiguration::load(); }

}  // namespace

Task<SignInServices::EmailProgress> AccountSignIn::signIn(std::string email, std::string password,
                                                          std::string flowID) {
  OfflineKeychain::allowPrompt();
  co_return co_await auth_.signIn(std::move(email), std::move(password), std::move(flowID));
}

Task<SignInServices::EmailProgress> AccountSignIn::confirmSignIn(
    std::string response, std::map<std::string, std::string> attributes, std::string flowID) {
  co_return co_await auth_.confirmSignIn(std::move(response), std::move(attributes), std::move(flowID));
}

Task<NativeSessionSnapshot> AccountSignIn::signIn(NativeSignInProvider provider, Ref<GtkWindow> over) {
  OfflineKeychain::allowPrompt();
  co_return co_await auth_.signIn(provider, std::nullopt, std::move(over));
}

Task<NativeSessionSnapshot> AccountSignIn::changePassword(std::string oldPassword, std::string newPassword) {
  co_return co_await auth_.changePassword(std::move(oldPassword), std::move(newPassword));
}

Task<bool> AccountSignIn::signUp(std::string email, std::string password, std::string name) {
  co_return co_await identity_.signUp(std::move(email), std::move(password), std::move(name),
                                      configuration());
}

Task<> AccountSignIn::confirmSignUp(std::string email, std::string code) {
  co_await identity_.confirmSignUp(std::move(email), std::move(code), configuration());
}

Task<> AccountSignIn::resendSignUpCode(std::string email) {
  co_await identity_.resendSignUpCode(std::move(email), configuration());
}

Task<> AccountSignIn::resetPassword(std::string email) {
  co_await identity_.resetPassword(std::move(email), configuration());
}

Task<> AccountSignIn::confirmResetPassword(std::string email, std::string code, std::string newPassword) {
  co_await identity_.confirmResetPassword(std::move(email), std::move(code), std::move(newPassword),
                                          configuration());
}

bool AccountSignIn::isCurrent(const NativeSessionSnapshot& session) const {
  return session.principal && fence_.isCurrent(session.generation, session.principal->userId);
}

}  // namespace velmor
