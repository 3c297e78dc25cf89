#include "auth/authentication_flow.h"

#include <gtest/gtest.h>

#include "core/auth_failure.h"
#include "identity/identity_error.h"
#include "identity/ui_error.h"
#include "support/played_sign_in_services.h"

using namespace velmor;
using namespace velmor::test;
using enum NativeAuthenticationForm::Step;

namespace {

using Step = NativeAuthenticationForm::Step;
using Progress = SignInServices::EmailProgress;

constexpr auto kFailed = "Unable to complete this account request. Please try again.";

class AuthenticationFlowTest : public testing::Test {
 protected:
  /// Shows the step with every field filled in.
  void open(Step step) {
    flow->go(step);
    form.email = " ada@firm.test\n";
    form.name = " Ada Lovelace ";
    form.code = "123 456\u00a0";  // As it is copied from a letter.
    form.password = form.confirmation = "new secret";
    form.previousPassword = "old secret";
    form.requiredAttributes = {{"given_name", "Ada"}};
  }
  void submit(Step step) {
    open(step);
    flow->submit();
    runReady();
  }
  std::string message() const { return form.message.value_or(""); }
  bool secretsGone() const {
    return (form.password + form.confirmation + form.previousPassword + form.code).empty();
  }

  PlayedSignInServices services;
  std::vector<NativeSessionSnapshot> sessions;
  std::shared_ptr<NativeAuthenticationFlow> flow = std::make_shared<NativeAuthenticationFlow>(
      services, "signIn", [this](const auto& session) { sessions.push_back(session); });
  NativeAuthenticationForm& form = flow->form();
};

}  // namespace

TEST_F(AuthenticationFlowTest, EachStepAsksForItsOperationAndLeadsOn) {
  const struct {
    Step step;
    Step next;
    const char* asked;
    std::any answer;
    const char* message;
  } cases[] = {
      {signIn, challenge, "signIn ada@firm.test new secret", Progress(NativeAuthChallenge{.name = "SMS_MFA"}),
       ""},
      {signIn, newPassword, "signIn ada@firm.test new secret",
       Progress(NativeAuthChallenge{.name = "NEW_PASSWORD_REQUIRED"}), ""},
      {signUp, signIn, "signUp ada@firm.test new secret Ada Lovelace", true,
       "Your account is ready. Sign in with your password."},
      {signUp, confirmSignUp, "signUp ada@firm.test new secret Ada Lovelace", false,
       "Enter the verification code sent to your email."},
      {confirmSignUp,
       signIn,
       "confirmSignUp ada@firm.test 123456",
       {},
       "Email verified. Sign in with your password."},
      {recover,
       confirmRecovery,
       "resetPassword ada@firm.test",
       {},
       "If this account can be recovered, a code has been sent to its verified contact address."},
      {confirmRecovery,
       signIn,
       "confirmResetPassword ada@firm.test 123456 new secret",
       {},
       "Password reset. Sign in with your new password."},
      {challenge, challenge, "confirmSignIn 123456 given_name=Ada",
       Progress(NativeAuthChallenge{.name = "SOFTWARE_TOKEN_MFA"}), ""},
      {newPassword, challenge, "confirmSignIn new secret given_name=Ada",
       Progress(NativeAuthChallenge{.name = "SMS_MFA"}), ""},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.asked);
    submit(one.step);
    EXPECT_EQ(services.asked(), one.asked);
    EXPECT_TRUE(form.busy);
    services.answer(one.answer);
    EXPECT_FALSE(form.busy);
    EXPECT_EQ(form.step, one.next);
    EXPECT_EQ(message(), one.message);
    EXPECT_EQ(form.email, "ada@firm.test");
    EXPECT_TRUE(secretsGone());
  }
  EXPECT_TRUE(sessions.empty());
}

TEST_F(AuthenticationFlowTest, HandsOnTheSessionThatAnyWayLeadsTo) {
  for (const Step step : {signIn, challenge, newPassword, changePassword}) {
    submit(step);
    if (step == changePassword) {
      EXPECT_EQ(services.asked(), "changePassword old secret new secret");
      services.answer(kSession);
    } else {
      services.answer(Progress(kSession));
    }
    EXPECT_TRUE(secretsGone());
  }
  open(signUp);
  flow->signIn(NativeSignInProvider::apple, {});
  services.answer(kSession);
  EXPECT_EQ(services.asked(), "Apple");
  EXPECT_EQ(sessions, std::vector(5, kSession));
}

TEST_F(AuthenticationFlowTest, AsksForTheAttributesThatAChallengeRequires) {
  submit(signIn);
  services.answer(Progress(NativeAuthChallenge{.name = "NEW_PASSWORD_REQUIRED",
                                               .requiredAttributes = {"family_name", "given_name"}}));
  EXPECT_EQ(form.requiredAttributes,
            (std::map<std::string, std::string>{{"family_name", ""}, {"given_name", ""}}));
}

TEST_F(AuthenticationFlowTest, ExplainsEachFailureAndGoesWhereItCanBeMended) {
  const auto failure = [](auto thrown) { return std::make_exception_ptr(std::move(thrown)); };
  const IdentityClientError network(IdentityClientError::Kind::service, "", IdentityServiceReason::network);
  const struct {
    std::exception_ptr failure;
    Step next;
    const char* message;
  } cases[] = {
      {failure(NativeAuthUIError("UsernameExistsException")), signIn,
       "This email is already registered. Use the method you chose when you created your Velmor.Law "
       "account."},
      {failure(NativeAuthUIError("UserNotConfirmedException")), confirmSignUp,
       "Verify your email before signing in."},
      {failure(NativeAuthUIError("PasswordResetRequiredException")), recover,
       "Reset your password before signing in."},
      {failure(NativeAuthUIError("ChallengeExpired")), signIn,
       "This sign-in attempt has expired. Please sign in again."},
      {failure(NativeAuthUIError("CodeMismatchException")), challenge,
       "The verification code is incorrect. Please try again."},
      {failure(NativeAuthFailure::invalidInput("verification code")), challenge,
       "Please enter a valid verification code."},
      {failure(network), challenge,
       "Connect to the internet to continue. Previously saved content stays on this device."},
      {failure(NativeAuthFailure::offline()), challenge,
       "Connect to the internet to continue. Previously saved content stays on this device."},
      {failure(NativeAuthFailure::keychain()), challenge,
       "Your keyring is locked or unavailable. Unlock it and try again."},
      {failure(NativeAuthFailure::busy()), challenge, kFailed},
      {failure(std::runtime_error("anything")), challenge, kFailed},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.message);
    submit(challenge);
    services.fail(one.failure);
    EXPECT_FALSE(form.busy);
    EXPECT_EQ(form.step, one.next);
    EXPECT_EQ(message(), one.message);
    EXPECT_EQ(secretsGone(), one.next != challenge);
    EXPECT_EQ(form.email, "ada@firm.test");
  }
}

TEST_F(AuthenticationFlowTest, SendsNothingUntilBothPasswordsMatch) {
  for (const Step step : {signUp, confirmRecovery, newPassword, changePassword}) {
    open(step);
    form.confirmation = "New secret";
    flow->submit();
    runReady();
    EXPECT_EQ(message(), "The passwords do not match.");
    EXPECT_EQ(form.confirmation, "New secret");
  }
  EXPECT_TRUE(services.calls.empty());
}

TEST_F(AuthenticationFlowTest, ResendsTheCodeOfTheStep) {
  for (const auto& [step, asked] :
       {std::pair(confirmSignUp, "resendSignUpCode "), std::pair(confirmRecovery, "resetPassword ")}) {
    open(step);
    flow->resendCode();
    services.answer();
    EXPECT_EQ(services.asked(), asked + form.email);
    EXPECT_EQ(form.step, step);
    EXPECT_EQ(form.code, "");
    EXPECT_EQ(form.password, "new secret");
    EXPECT_EQ(message(), "A new code has been requested. Check your verified contact address.");
  }
}

TEST_F(AuthenticationFlowTest, DoesOneThingAtATime) {
  submit(signIn);
  flow->submit();
  flow->resendCode();
  flow->signIn(NativeSignInProvider::google, {});
  flow->go(signUp);
  runReady();
  EXPECT_EQ(services.calls.size(), 1U);
  EXPECT_EQ(form.step, signIn);
  EXPECT_EQ(form.password, "new secret");
}

TEST_F(AuthenticationFlowTest, LeavingAStepDropsItsChallenge) {
  submit(signIn);
  services.answer(Progress(NativeAuthChallenge{.name = "SMS_MFA", .requiredAttributes = {"name"}}));
  const auto first = services.flowID;
  flow->go(signIn);
  EXPECT_EQ(services.droppedFlow, first);
  EXPECT_FALSE(form.challenge);
  EXPECT_TRUE(form.requiredAttributes.empty());
  flow->submit();
  runReady();
  EXPECT_NE(services.flowID, first);
}

TEST_F(AuthenticationFlowTest, ACancelledFlowDropsWhatStillArrives) {
  submit(signIn);
  flow->cancel();
  services.answer(Progress(kSession));
  EXPECT_EQ(message(), "");
  EXPECT_FALSE(form.busy);
  EXPECT_EQ(services.droppedFlow, services.flowID);

  submit(signIn);
  flow->signIn(NativeSignInProvider::google, {});
  runReady();
  EXPECT_EQ(services.calls.size(), 1U);
  EXPECT_TRUE(sessions.empty());
}

TEST_F(AuthenticationFlowTest, ACancelledFlowDropsASessionThatIsOnItsWay) {
  submit(signIn);
  services.send(Progress(kSession));
  flow->cancel();
  runReady();
  EXPECT_TRUE(sessions.empty());
}

TEST_F(AuthenticationFlowTest, KeepsTheFormOpenWhenTheSessionIsNoLongerTheProgramsOwn) {
  services.current = false;
  submit(signIn);
  services.answer(Progress(kSession));
  EXPECT_TRUE(sessions.empty());
  EXPECT_EQ(message(), kFailed);
}

TEST_F(AuthenticationFlowTest, OffersProvidersOnlyToSignInOrUp) {
  open(recover);
  flow->signIn(NativeSignInProvider::google, {});
  runReady();
  EXPECT_TRUE(services.calls.empty());
}

TEST(AuthenticationForm, StartsAtTheNamedStep) {
  EXPECT_EQ(NativeAuthenticationForm::stepNamed("signUp"), signUp);
  EXPECT_EQ(NativeAuthenticationForm::stepNamed("changePassword"), changePassword);
  EXPECT_EQ(NativeAuthenticationForm::stepNamed("signup"), signIn);
}
