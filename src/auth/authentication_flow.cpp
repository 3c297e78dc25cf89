/*
 * Runs the account operations behind the sign-in form and turns each result into the next step, a
 * message or a field to correct. `submit`, `resendCode` and `signIn` hand a coroutine to
 * `perform`, which marks the form busy and starts `run`; that awaits it, shows a failure and
 * clears the mark. Results reach the form through `moveOn`, `applyProgress` or `acceptSession`,
 * which forget the typed secrets when a step or a session follows. `flowID_` goes with an email
 * sign-in, the answers to its challenges and its cancelling, so all of them concern the same
 * attempt.
 */
#include "auth/authentication_flow.h"

#include <map>
#include <utility>

#include "core/auth_failure.h"
#include "core/build_settings.h"
#include "core/identifiers.h"
#include "core/text.h"
#include "core/typed_code.h"
#include "identity/identity_error.h"
#include "identity/ui_error.h"
#include "platform/http_failure.h"

namespace velmor {
namespace {

namespace text {
constexpr auto kAccountReady = "Your account is ready. Sign in with your password.";
constexpr auto kEnterCode = "Enter the verification code sent to your email.";
constexpr auto kEmailVerified = "Email verified. Sign in with your password.";
// The "if" keeps the answer from telling whether the address has an account.
constexpr auto kRecoveryStarted =
    "If this account can be recovered, a code has been sent to its verified contact address.";
constexpr auto kPasswordReset = "Password reset. Sign in with your new password.";
constexpr auto kNewCode = "A new code has been requested. Check your verified contact address.";
constexpr auto kOffline =
    "Connect to the internet to continue. Previously saved content stays on this device.";
constexpr auto kFailed = "Unable to complete this account request. Please try again.";
}  // namespace text

/// Where a refusal sends the person; none to stay.
std::optional<NativeAuthenticationForm::Step> stepAfter(const NativeAuthUIError& refusal) {
  using enum NativeAuthenticationForm::Step;
  if (refusal.code() == "UsernameExistsException" || refusal.code() == "ChallengeExpired") return signIn;
  if (refusal.code() == "UserNotConfirmedException") return confirmSignUp;
  if (refusal.code() == "PasswordResetRequiredException") return recover;
  return {};
}

/// The text that a refusal is about, by its code or the field that it names.
std::string NativeAuthenticationForm::* refusedText(std::string_view about) {
  using Form = NativeAuthenticationForm;
  // The keys are of two sorts: field names from a `NativeAuthFailure`, which `explain` also puts
  // into its sentence, and codes from a `NativeAuthUIError`. `show` looks up both here, and an
  // unknown key marks no field.
  static const std::map<std::string_view, std::string Form::*> kTexts = {
      {"email address", &Form::email},
      {"verification code", &Form::code},
      {"CodeMismatchException", &Form::code},
      {"InvalidPasswordException", &Form::password},
      {"CurrentPasswordIncorrect", &Form::previousPassword}};
  const auto found = kTexts.find(about);
  return found == kTexts.end() ? nullptr : found->second;
}

std::string explain(const NativeAuthFailure& failure) {
  switch (failure.kind()) {
    case NativeAuthFailure::Kind::invalidInput:
      // The field "email address" gives "Please enter a valid email address."
      return "Please enter a valid " + failure.field() + ".";
    case NativeAuthFailure::Kind::keychain:
      return failure.text();  // Trying again would not help: the person must unlock the keyring.
    case NativeAuthFailure::Kind::offline:
      return text::kOffline;
    default:
      return text::kFailed;
  }
}

}  // namespace

NativeAuthenticationFlow::NativeAuthenticationFlow(SignInServices& services, std::string_view mode,
                                                   Completed completed)
    : services_(services), completed_(std::move(completed)), flowID_(newUuid()) {
  form_.step = NativeAuthenticationForm::stepNamed(mode);
}

void NativeAuthenticationFlow::go(Step to) {
  // The running operation sets the step from its own result, so the person can't move away under
  // it.
  if (form_.busy) return;
  form_.step = to;
  form_.message.reset();
  form_.refused = nullptr;
  // Must come before the new id is made, because it cancels the pending sign-in under the old one.
  dropChallenge();
  flowID_ = newUuid();
  tellListener();
}

void NativeAuthenticationFlow::submit() {
  // `perform` checks this too, but the texts below must not change while an operation is using
  // them.
  if (form_.busy) return;
  form_.email = trimmed(form_.email);
  form_.code = codeIn(form_.code);
  perform([this]() -> Task<> { co_await submission(); });
}

void NativeAuthenticationFlow::resendCode() {
  perform([this]() -> Task<> { co_await newCode(); });
}

void NativeAuthenticationFlow::signIn(NativeSignInProvider provider, const Ref<GtkWindow>& over) {
  // Only these two steps offer providers on their screens.
  if (form_.step != Step::signIn && form_.step != Step::signUp) return;
  perform([this, provider, over]() -> Task<> {
    clearSecrets();
    acceptSession(co_await services_.signIn(provider, over));
  });
}

void NativeAuthenticationFlow::openPage(const std::string& path) const {
  services_.openOutside(std::string(build::kServiceOrigin) + path);
}

void NativeAuthenticationFlow::cancel() {
  operation_.cancel();
  dropChallenge();
}

void NativeAuthenticationFlow::perform(AsyncFunction<void()> operation) {
  // A cancelled operation also marks a flow that has ended, so nothing starts after it.
  if (form_.busy || operation_.cancelled()) return;
  form_.busy = true;
  form_.message.reset();
  form_.refused = nullptr;
  tellListener();
  // The operations capture a bare `this`; the shared pointer given to the task keeps it valid
  // until `run` ends.
  operation_ = spawn(shared_from_this(), &NativeAuthenticationFlow::run, std::move(operation));
}

// Takes the operation by value, because its coroutine reads the lambda's captures until the await
// is over.
Task<> NativeAuthenticationFlow::run(AsyncFunction<void()> operation) {
  // `outcome` holds a failure instead of throwing it, so the form doesn't stay busy after one.
  const auto result = co_await outcome(operation());
  if (!result.succeeded() && !operation_.cancelled()) show(result.failure());
  form_.busy = false;
  // By now the step, the message and the end of the work are all in the form, so the listener sees
  // them together.
  tellListener();
}

// Whatever a case throws goes up to `run`, and the step stays as it was until `show` decides where
// the refusal leads.
Task<> NativeAuthenticationFlow::submission() {
  switch (form_.step) {
    case Step::signIn:
      co_return applyProgress(co_await services_.signIn(form_.email, form_.password, flowID_));
    case Step::signUp: {
      requireMatchingPasswords();
      const bool complete = co_await services_.signUp(form_.email, form_.password, trimmed(form_.name));
      // An incomplete sign-up still waits for its code. Either way `moveOn` clears the password,
      // so the person types it again to sign in.
      co_return complete ? moveOn(Step::signIn, text::kAccountReady)
                         : moveOn(Step::confirmSignUp, text::kEnterCode);
    }
    case Step::confirmSignUp:
      co_await services_.confirmSignUp(form_.email, form_.code);
      co_return moveOn(Step::signIn, text::kEmailVerified);
    case Step::recover:
      co_await services_.resetPassword(form_.email);
      co_return moveOn(Step::confirmRecovery, text::kRecoveryStarted);
    case Step::confirmRecovery:
      requireMatchingPasswords();
      co_await services_.confirmResetPassword(form_.email, form_.code, form_.password);
      co_return moveOn(Step::signIn, text::kPasswordReset);
    case Step::challenge:
      // An answer can bring a further challenge instead of a session; `applyProgress` takes both.
      co_return applyProgress(
          co_await services_.confirmSignIn(form_.code, form_.requiredAttributes, flowID_));
    case Step::newPassword:
      requireMatchingPasswords();
      // Here the new password is the answer to the challenge, in place of a code.
      co_return applyProgress(
          co_await services_.confirmSignIn(form_.password, form_.requiredAttributes, flowID_));
    case Step::changePassword:
      requireMatchingPasswords();
      co_return acceptSession(co_await services_.changePassword(form_.previousPassword, form_.password));
  }
}

Task<> NativeAuthenticationFlow::newCode() {
  if (form_.step == Step::confirmSignUp) {
    co_await services_.resendSignUpCode(form_.email);
  } else {
    // Asking for the reset again is what sends another recovery code.
    co_await services_.resetPassword(form_.email);
  }
  // Only the old code goes. `clearSecrets` would also take the new password that may already be
  // typed.
  form_.code.clear();
  form_.message = text::kNewCode;
}

// Runs before the service is called. `stepAfter` knows no step for this code, so the person stays
// and keeps both texts.
void NativeAuthenticationFlow::requireMatchingPasswords() const {
  if (form_.password != form_.confirmation) throw NativeAuthUIError("PasswordsDiffer");
}

void NativeAuthenticationFlow::applyProgress(const SignInServices::EmailProgress& progress) {
  if (const auto* session = std::get_if<NativeSessionSnapshot>(&progress)) return acceptSession(*session);
  clearSecrets();
  form_.challenge = std::get<NativeAuthChallenge>(progress);
  form_.requiredAttributes.clear();
  // Indexing creates an empty entry for each requested name, so the map holds exactly what the
  // challenge asks for, even if nothing is typed.
  for (const auto& name : form_.challenge->requiredAttributes) form_.requiredAttributes[name];
  form_.step = form_.challenge->name == "NEW_PASSWORD_REQUIRED" ? Step::newPassword : Step::challenge;
}

void NativeAuthenticationFlow::acceptSession(const NativeSessionSnapshot& session) {
  // Another session may have taken over while the operation waited; then `completed_` isn't
  // called.
  if (!services_.isCurrent(session)) throw NativeAuthFailure::sessionChanged();
  clearSecrets();
  completed_(session);
}

// Rethrows to sort the failure by its type. "UserNotConfirmedException" moves to `confirmSignUp`
// and clears the secrets, while "CodeMismatchException" has no step, so the person stays and the
// code is marked.
void NativeAuthenticationFlow::show(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const NativeAuthUIError& refusal) {
    moveOn(stepAfter(refusal), refusal.text());
    form_.refused = refusedText(refusal.code());
  } catch (const NativeAuthFailure& refusal) {
    form_.message = explain(refusal);
    form_.refused = refusedText(refusal.field());
  } catch (...) {
    // Checked before the network, so a refused certificate is never reported as being offline.
    const bool isInsecure = AuthBridgeValues::isRefusedCertificate(failure);
    form_.message = isInsecure                                  ? HttpFailure(HttpFailure::Kind::tls).text()
                    : AuthBridgeValues::isNetworkError(failure) ? text::kOffline
                                                                : text::kFailed;
  }
}

/// Without a step the person stays and keeps what was typed.
void NativeAuthenticationFlow::moveOn(std::optional<Step> to, std::string message) {
  if (to) {
    form_.step = *to;
    clearSecrets();
  }
  form_.message = std::move(message);
}

void NativeAuthenticationFlow::clearSecrets() {
  for (auto* secret : {&form_.password, &form_.confirmation, &form_.previousPassword, &form_.code}) {
    secret->clear();
  }
}

// Uses the current `flowID_`, so a caller that wants a new one must replace it afterwards.
void NativeAuthenticationFlow::dropChallenge() {
  clearSecrets();
  form_.challenge.reset();
  form_.requiredAttributes.clear();
  services_.cancelPendingSignIn(flowID_);
}

void NativeAuthenticationFlow::tellListener() const {
  if (changed_) changed_();
}

}  // namespace velmor
