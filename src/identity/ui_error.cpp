#include "identity/ui_error.h"

#include <map>
#include <string_view>
#include <utility>

namespace velmor {
namespace {

constexpr auto kIncorrect = "The email or password is incorrect.";
constexpr auto kWeakPassword =
    "Choose a stronger password that meets your account's password requirements and has not been used "
    "recently.";
constexpr auto kTooMany = "Too many attempts. Wait a moment before trying again.";

const char* textFor(std::string_view code) {
  static const std::map<std::string_view, const char*> kTexts = {
      {"UserCancelledException", "Sign-in was cancelled."},
      {"NotAuthorizedException", kIncorrect},
      {"UserNotFoundException", kIncorrect},
      {"UserNotConfirmedException", "Verify your email before signing in."},
      {"PasswordResetRequiredException", "Reset your password before signing in."},
      {"UsernameExistsException",
       "This email is already registered. Use the method you chose when you created your Velmor.Law "
       "account."},
      {"CodeMismatchException", "The verification code is incorrect. Please try again."},
      {"ExpiredCodeException", "The code has expired. Request a new code."},
      {"InvalidPasswordException", kWeakPassword},
      {"PasswordHistoryPolicyViolationException", kWeakPassword},
      {"TooManyRequestsException", kTooMany},
      {"LimitExceededException", kTooMany},
      {"CodeDeliveryFailureException", "The verification code could not be sent. Please try again."},
      {"PasswordFlowNotEnabled", "Email sign-in is not enabled for this app. Contact support."},
      {"UnsupportedChallenge",
       "This account requires an authentication method that is not yet supported in this app. Contact "
       "support."},
      {"CurrentPasswordIncorrect", "The current password is incorrect."},
      {"PasswordUnconfirmed",
       "No answer came. Your new password may hold already. To find out, sign out if you are signed in, and "
       "sign in with it."},
      {"PasswordNotChosen",
       "This password can't be reset. If you were invited and have not signed in yet, use the password in "
       "your invitation, or ask for a new one."},
      {"PasswordsDiffer", "The passwords do not match."},
      {"AttributesMissing", "Fill in every field to continue."},
      {"ChallengeExpired", "This sign-in attempt has expired. Please sign in again."},
  };
  const auto found = kTexts.find(code);
  return found == kTexts.end() ? "Unable to complete this account request. Please try again." : found->second;
}

}  // namespace

/// Several codes share a text, so a log is told the code.
NativeAuthUIError::NativeAuthUIError(std::string code)
    : Failure(textFor(code), code), code_(std::move(code)) {}

}  // namespace velmor
