#include <gtest/gtest.h>

#include "auth/authentication_view.h"
#include "auth/native_sign_in_services.h"
#include "support/authentication_form.h"
#include "support/picture.h"
#include "support/session_journey.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kPassword = "Sandbox-Pass-1";

/// A person at the sign-in screens, with everything behind them up to the sandbox's identity provider.
class AuthenticationJourney : public SessionJourney {
 protected:
  AuthenticationJourney() {
    makeStill();
    adw_window_set_content(ADW_WINDOW(window.window().get()), view.widget());
  }

  /// Gives the title and the message that the main button leads to.
  std::string submit() const {
    form.click("submit");
    return result();
  }
  /// As `submit`, while the answer stays away.
  std::string submitInVain() {
    const auto requests = [&] { return sandbox.ask("GET", "/requests").size(); };
    const auto before = requests();
    form.click("submit");
    runUntil([&] { return requests() > before; });
    clock.turn(1min);
    return result();
  }
  std::string result() const {
    runUntil([&] { return session || gtk_widget_is_sensitive(form.find("submit")); });
    return session ? "signed in" : form.title() + ": " + form.message();
  }
  void typeNewPassword(const std::string& password) const {
    form.type("password", password);
    form.type("confirm-password", password);
  }

  ParentWindow window;
  NativeSignInServices services{*service, *client, fence, [](const auto&) {},
                                []() -> Task<bool> { co_return true; }};
  std::optional<NativeSessionSnapshot> session;
  DesktopAuthenticationView view{services, "signIn", [this](const auto& arrived) { session = arrived; }};
  AuthenticationForm form{view.widget()};
};

}  // namespace

TEST_F(AuthenticationJourney, SignsUpConfirmsAndSignsIn) {
  form.click("signup");
  form.type("name", "Mary Somerville");
  form.type("email", "mary@example.test");
  typeNewPassword(kPassword);
  EXPECT_EQ(submit(), "Verify your email: Enter the verification code sent to your email.");
  form.type("code", "000000");
  EXPECT_EQ(submit(), "Verify your email: The verification code is incorrect. Please try again.");
  form.type("code", sandbox.codeFor("mary@example.test"));
  EXPECT_EQ(submit(), "Sign in: Email verified. Sign in with your password.");
  form.type("password", kPassword);
  EXPECT_EQ(submit(), "signed in");
  EXPECT_EQ(session->principal->userId, fenceOwner());
}

TEST_F(AuthenticationJourney, GoesOnAfterAConfirmationWhoseAnswerWasLost) {
  form.click("signup");
  form.type("name", "Mary Somerville");
  form.type("email", "mary@example.test");
  typeNewPassword(kPassword);
  submit();
  const auto code = sandbox.codeFor("mary@example.test");
  form.type("code", code);
  sandbox.ask("POST", "/failures", {{"at", "*/ConfirmSignUp"}, {"held", true}});
  EXPECT_EQ(submitInVain(),
            "Verify your email: Connect to the internet to continue. Previously saved content stays on this "
            "device.");
  sandbox.ask("DELETE", "/failures");
  EXPECT_EQ(submit(), "Sign in: Email verified. Sign in with your password.");
}

TEST_F(AuthenticationJourney, AnswersAChallengeAtTheSecondAttempt) {
  form.type("email", "grace@example.test");
  form.type("password", kPassword);
  EXPECT_EQ(submit(), "Verify sign-in: ");
  form.type("code", "000000");
  EXPECT_EQ(submit(), "Verify sign-in: The verification code is incorrect. Please try again.");
  form.type("code", sandbox.codeFor("+15555550100"));
  EXPECT_EQ(submit(), "signed in");
}

TEST_F(AuthenticationJourney, RecoversAForgottenPassword) {
  form.click("forgot-password");
  form.type("email", "ada@example.test");
  EXPECT_EQ(submit(),
            "Reset password: If this account can be recovered, a code has been sent to its verified contact "
            "address.");
  form.type("code", sandbox.codeFor("ada@example.test"));
  typeNewPassword("Sandbox-Pass-2");
  EXPECT_EQ(submit(), "Sign in: Password reset. Sign in with your new password.");
  form.type("password", "Sandbox-Pass-2");
  EXPECT_EQ(submit(), "signed in");
}

TEST_F(AuthenticationJourney, RecoversAPasswordThatWasForgottenBeforeTheAddressWasConfirmed) {
  await(
      client->signUp("mary@example.test", kPassword, "Mary Somerville", NativeCognitoConfiguration::load()));
  form.click("forgot-password");
  form.type("email", "mary@example.test");
  EXPECT_EQ(submit(), "Verify your email: Verify your email before signing in.");
  form.click("resend");
  result();
  form.type("code", sandbox.codeFor("mary@example.test"));
  EXPECT_EQ(submit(), "Sign in: Email verified. Sign in with your password.");
  form.click("forgot-password");
  submit();
  form.type("code", sandbox.codeFor("mary@example.test"));
  typeNewPassword("Sandbox-Pass-2");
  EXPECT_EQ(submit(), "Sign in: Password reset. Sign in with your new password.");
}

TEST_F(AuthenticationJourney, TellsInvitedPeopleWhyTheirPasswordCannotBeReset) {
  form.click("forgot-password");
  form.type("email", "alan@example.test");
  EXPECT_EQ(
      submit(),
      "Reset password: This password can't be reset. If you were invited and have not signed in yet, use "
      "the password in your invitation, or ask for a new one.");
}

TEST_F(AuthenticationJourney, SignsInOnAProvidersPageUnlessItIsClosed) {
  form.click("google");
  window.closeSheet();
  EXPECT_EQ(result(), "Sign in: Sign-in was cancelled.");
  form.click("google");
  window.runInPage("Sign in with Google", "document.getElementById('continue').click()");
  EXPECT_EQ(result(), "signed in");
}

TEST_F(AuthenticationJourney, ExplainsWhatWentWrongAndSignsInAfterwards) {
  form.type("email", "nobody@example.test");
  form.type("password", kPassword);
  EXPECT_EQ(submit(), "Sign in: The email or password is incorrect.");
  form.type("email", "ada@example.test");
  form.type("password", "wrong");
  EXPECT_EQ(submit(), "Sign in: The email or password is incorrect.");
  form.type("password", kPassword);

  sandbox.ask("POST", "/failures",
              {{"at", "*/InitiateAuth"},
               {"status", 400},
               {"body", {{"__type", "TooManyRequestsException"}, {"message", "Rate exceeded"}}}});
  EXPECT_EQ(submit(), "Sign in: Too many attempts. Wait a moment before trying again.");
  sandbox.ask("DELETE", "/failures");

  constexpr auto kOffline =
      "Sign in: Connect to the internet to continue. Previously saved content stays on this device.";
  sandbox.ask("POST", "/failures", {{"at", "*/InitiateAuth"}, {"drop", true}});
  EXPECT_EQ(submit(), kOffline);
  sandbox.ask("DELETE", "/failures");
  sandbox.ask("POST", "/failures", {{"at", "CONNECT *"}, {"certificate", "localhost"}});
  notify(ConnectionsInDoubt{});
  EXPECT_EQ(
      submit(),
      "Sign in: A secure connection to the server can't be made. Check this computer's date, and whether the "
      "network has a sign-in page.");
  sandbox.ask("DELETE", "/failures");
  sandbox.ask("POST", "/failures", {{"at", "*/InitiateAuth"}, {"silence", true}});
  EXPECT_EQ(submitInVain(), kOffline);
  sandbox.ask("DELETE", "/failures");

  EXPECT_EQ(submit(), "signed in");
}
