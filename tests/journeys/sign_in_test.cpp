/*
 * Follows accounts through signing up, signing in, recovering a password, using the page of a
 * provider and signing out. The tests fill in the forms as a person would and take verification
 * codes from the sandbox, which has one after the step that sends it. The longest test also
 * restarts the program, with and without a network, and then checks which entries the keyring
 * keeps and that no file holds a token.
 */
#include "journeys/journey.h"
#include "platform/crypto.h"
#include "support/files_with.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class SignIn : public Journey {};

}  // namespace

TEST_F(SignIn, FollowsSigningUp) {
  start();
  press("Create an account");
  type("Full name", "Nora New");
  type("Email", "nora@firm.test");
  type("New password", "Pass-Word-1");
  type("Confirm password", "Pass-Word-1");
  press("Create account");
  sees("Enter the verification code sent to your email.");
  type("Verification code", sandbox.codeFor("nora@firm.test"));
  press("Verify email");
  sees("Email verified. Sign in with your password.");
  // The email address isn't typed again: the form must have kept it from signing up.
  type("Password", "Pass-Word-1");
  press("Sign in");
  reads("Signed in");
}

TEST_F(SignIn, LastsUntilThePersonSignsOutAndThenLeavesNoToken) {
  start();
  // Such a pool asks more of a client that wants to stay signed in.
  sandbox.ask("POST", "/pool", {{"remembers_devices", true}, {"rotates_tokens", true}});
  signIn("grace@example.test");
  sees("Enter the verification code sent to your verified contact address.");
  type("Verification code", sandbox.codeFor("+15555550100"));
  press("Continue");
  reads("Signed in");
  // Nobody signs in after this, so the session has to come from what was stored.
  restart();
  reads("Signed in");

  connect(false);
  restart();
  reads("Working offline");
  // The program isn't restarted here; it must notice by itself that the network is back.
  connect(true);
  reads("Signed in");
  reads("Grace Hopper");

  // The pool rotates tokens, so each refresh depends on the token that the one before it stored. A
  // single refresh would not show that a new token had been lost.
  for (int refresh = 0; refresh < 3; ++refresh) {
    ask("VelmorAuth", "getSession", "{forceRefresh: true}");
    ASSERT_EQ(parseJson(answer()).at("state"), "signedIn");
  }
  ask("VelmorAuth", "getSession");
  const auto session = parseJson(answer());
  const std::string owner = session.at("principal").at("userId");
  const std::string accessToken = session.at("tokens").at("accessToken");
  const std::string idToken = session.at("tokens").at("idToken");
  // Read after the refreshes, so this is the token in force at the end.
  const std::string refreshToken = parseJson(keyring.secrets().at("refresh-token")).at("refreshToken");
  // A control for the search below: each token must be found in exactly this file. An empty result
  // would mean that the search doesn't work, a longer one that a token was left behind.
  data.write("planted", accessToken + idToken + refreshToken);

  signOut();
  quit();
  for (const auto& token : {accessToken, idToken, refreshToken}) {
    EXPECT_EQ(filesWith(token, data.path()), std::vector<std::string>{"planted"});
  }
  auto kept = keyring.secrets();
  kept.erase("erasure-checks.v1");  // By which a later start notices that the service has erased the account.
  // The installation's own, whoever is signed in.
  for (const auto* name : {"installation", "desktop-signing-key", "desktop-counter", "receipt-key"})
    kept.erase(name);
  // Erasing gives the number of entries removed, so the 1 also demands that the entry was still
  // there. When the known ones are gone, the logout-lock must be all that is left.
  EXPECT_EQ(kept.erase("key." + sha256Hex(owner)), 1U);
  EXPECT_EQ(kept.erase("device." + sha256Hex(owner)), 1U);
  EXPECT_EQ(kept, (std::map<std::string, std::string>{{"logout-lock", "\1"}}));
}

TEST_F(SignIn, WorksAgainAfterRecoveringThePassword) {
  start();
  press("Forgot password?");
  type("Email", "ada@example.test");
  press("Send reset code");
  sees("If this account can be recovered, a code has been sent to its verified contact address.");
  type("Verification code", sandbox.codeFor("ada@example.test"));
  type("New password", "New-Pass-2");
  type("Confirm password", "New-Pass-2");
  press("Reset password");
  sees("Password reset. Sign in with your new password.");
  type("Password", "New-Pass-2");
  press("Sign in");
  reads("Signed in");
}

TEST_F(SignIn, LeadsThroughAProvidersPage) {
  start();
  press("Continue with Apple");
  // Closing the sheet of the provider counts as giving up and must leave the form ready for
  // another attempt.
  sheet().closeSheet();
  sees("Sign-in was cancelled.");
  press("Continue with Google");
  sheet().runInPage("Sign in with Google", "document.getElementById('continue').click()");
  reads("Signed in");
  // The session came from a provider, so there is no password here to change, and the program has
  // to say so.
  ask("VelmorAuth", "present", "{mode: 'changePassword'}");
  sees("Your password belongs to Google or Apple.");
}

TEST_F(SignIn, LeavesAClosedProgramAloneOnceTheBrowserHasSignedOut) {
  googleInBrowser = true;
  start();
  press("Continue with Google");
  openWithProgram(signInInBrowser());
  reads("Signed in");
  signOut();
  // The first page was opened for signing in, the second for signing out. The window is closed
  // once the browser has been sent there.
  runUntil([&] { return opened.size() == 2; });
  closeWindow();
  // Starts the program with the address that the browser comes back to. Finishing the sign-out
  // must not bring up a window that the person has closed.
  start("velmorlaw://signout");
  runReady();
  EXPECT_FALSE(gtk_widget_get_visible(GTK_WIDGET(sheet().window().get())));
}
