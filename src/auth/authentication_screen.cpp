/*
 * Describes what the form's current step shows. `screenOf` gives the fixed screen of a step, put
 * together from the shared fields and links, and `authenticationScreen` adds what the pending
 * challenge changes. The fields hold no typed text themselves: `textIn` leads to its place in the
 * form, so steps that show the same field share its text.
 */
#include "auth/authentication_screen.h"

#include "core/text.h"

namespace velmor {
namespace {

using Form = NativeAuthenticationForm;
using Field = AuthenticationScreen::Field;
using Link = AuthenticationScreen::Link;
using enum Form::Step;

const Field kName{"native-auth-name", "Full name",      "Your name",
                  &Form::name,        Row::Kind::entry, Row::Purpose::name};
const Field kEmail{"native-auth-email", "Email",          "name@firm.example",
                   &Form::email,        Row::Kind::entry, Row::Purpose::email};
const Field kCode{"native-auth-code", "Verification code", "Verification code",
                  &Form::code,        Row::Kind::entry,    Row::Purpose::digits};
const Field kCurrentPassword{"native-auth-current-password", "Current password", "Current password",
                             &Form::previousPassword, Row::Kind::password};
const Field kPassword{"native-auth-password", "Password", "Password", &Form::password, Row::Kind::password};
// Has the id and the text of `kPassword` under another label, so no screen may hold both.
const Field kNewPassword{"native-auth-password", "New password", "Password", &Form::password,
                         Row::Kind::password};
const Field kConfirmation{"native-auth-confirm-password", "Confirm password", "Repeat your password",
                          &Form::confirmation, Row::Kind::password};

const Link kSignUp{"native-auth-signup", "Create an account", signUp};
const Link kForgotPassword{"native-auth-forgot-password", "Forgot password?", recover};
// Has no step, so it asks for a new code. It stands on `confirmSignUp` and `confirmRecovery`, the
// two cases that the flow's `newCode` tells apart.
const Link kResend{"native-auth-resend", "Resend code", {}};
const Link kBack{"native-auth-back", "Back to sign in", signIn};

AuthenticationScreen screenOf(Form::Step step) {
  switch (step) {
    // Providers appear here and in `signUp` only, matching the steps in which the flow accepts
    // one.
    case signIn:
      return {.title = "Sign in",
              .prompt = "Sign in to your Velmor.Law account.",
              .providers = true,
              .fields = {kEmail, kPassword},
              .submit = "Sign in",
              .links = {kSignUp, kForgotPassword}};
    case signUp:
      return {.title = "Create account",
              .prompt = "Create your Velmor.Law account.",
              .providers = true,
              .fields = {kName, kEmail, kNewPassword, kConfirmation},
              .submit = "Create account",
              .links = {kBack}};
    case confirmSignUp:
      return {.title = "Verify your email",
              .prompt = "Enter the code sent to your email.",
              .email = true,
              .fields = {kCode},
              .submit = "Verify email",
              .links = {kResend, kBack}};
    case recover:
      return {.title = "Reset password",
              .prompt = "Enter your email to request a password reset code.",
              .fields = {kEmail},
              .submit = "Send reset code",
              .links = {kBack}};
    case confirmRecovery:
      return {.title = "Reset password",
              .prompt = "Enter your reset code and choose a new password.",
              .email = true,
              .fields = {kCode, kNewPassword, kConfirmation},
              .submit = "Reset password",
              .links = {kResend, kBack}};
    case challenge:
      return {.title = "Verify sign-in",
              .prompt = "Enter the verification code sent to your verified contact address.",
              .email = true,
              .fields = {kCode},
              .submit = "Continue",
              .links = {kBack}};
    case newPassword:
      return {.title = "Set a new password",
              .prompt = "Your account requires a new password before continuing.",
              .email = true,
              .fields = {kNewPassword, kConfirmation},
              .submit = "Continue",
              .links = {kBack}};
    case changePassword:
      return {.title = "Change password",
              .prompt = "Enter your current password and choose a new one.",
              .fields = {kCurrentPassword, kNewPassword, kConfirmation},
              .submit = "Change password"};
  }
  // Every step returns above. A new one needs its own case, because reaching this line is
  // undefined behaviour.
  __builtin_unreachable();
}

}  // namespace

std::string& Field::textIn(Form& form) const {
  // A field without a member pointer belongs to a required attribute: with the placeholder
  // "phone_number" it gives `requiredAttributes["phone_number"]`, created empty if it isn't there
  // yet.
  return text ? form.*text : form.requiredAttributes[placeholder];
}

AuthenticationScreen authenticationScreen(const Form& form) {
  auto screen = screenOf(form.step);
  if (!form.challenge) return screen;
  // The bare `challenge` is the step, `form.challenge` the data. The step is checked as well,
  // because the flow's `moveOn` can leave a step without dropping its challenge.
  if (form.step == challenge && form.challenge->name == "SOFTWARE_TOKEN_MFA") {
    screen.prompt = "Enter the code from your authenticator app.";
  }
  if (form.step == newPassword) {
    for (const auto& name : form.challenge->requiredAttributes) {
      // The raw name goes in as the placeholder and no text member is given, so `textIn` finds the
      // attribute by it. For "phone_number" the id is "native-auth-attribute-phone_number", and
      // the field follows the two password fields.
      screen.fields.push_back({"native-auth-attribute-" + name, readableName(name), name});
    }
  }
  return screen;
}

}  // namespace velmor
