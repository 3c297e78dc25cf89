#include "core/text.h"
#include "journeys/journey.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// Somebody is signed in, and the page asks about them.
class PageCalls : public Journey {
 protected:
  PageCalls() {
    start();
    signIn("ada@example.test");
    reads("Signed in");
    session = await(services().auth.getSession());
    principal = {{"userId", session.principal->userId}, {"username", session.principal->username}};
  }

  Json given(const std::string& method, const std::string& options = "{}") const {
    ask("VelmorAuth", method, options);
    return parseJson(answer());
  }
  Json signedIn() const {
    return {{"version", 1},
            {"state", "signedIn"},
            {"isSignedIn", true},
            {"generation", 1},
            {"principal", principal},
            {"tokens", {{"accessToken", *session.accessToken}, {"idToken", *session.idToken}}}};
  }

  NativeSessionSnapshot session;
  Json principal;
};

}  // namespace

TEST_F(PageCalls, TellWhoIsSignedIn) {
  const Json offline = {{"version", 1},
                        {"state", "offline"},
                        {"isSignedIn", false},
                        {"generation", 1},
                        {"principal", principal}};
  EXPECT_EQ(given("configure"), Json({{"version", 1}, {"session", signedIn()}}));
  EXPECT_EQ(given("getSession"), signedIn());
  EXPECT_EQ(given("getLocalSession"), offline);
  EXPECT_EQ(given("getSession", "{offline: true}"), offline);
  EXPECT_EQ(given("getSession", "{offline: false}"), signedIn());

  Json attributes = given("getUserAttributes");
  for (const auto* random : {"jti", "origin_jti"}) EXPECT_EQ(attributes.at("attributes").erase(random), 1U);
  EXPECT_EQ(attributes, Json({{"attributes",
                               {{"sub", session.principal->userId},
                                {"cognito:username", session.principal->username},
                                {"email", "ada@example.test"},
                                {"email_verified", "true"},
                                {"name", "Ada Lovelace"},
                                {"iss", "https://cognito-idp.xx-test-1.identity.test/xx-test-1_VelmorTest"},
                                {"aud", "velmorlawdesktoptestclient"},
                                {"token_use", "id"}}}}));
}

TEST_F(PageCalls, GiveCloudCredentials) {
  const Json given = this->given("getCredentials");
  const auto known = await(services().auth.getCredentials());
  const std::string expiration = given.at("credentials").at("expiration");
  EXPECT_TRUE(matches(expiration, "[0-9]{4}-[0-9]{2}-[0-9]{2}T[0-9]{2}:[0-9]{2}:[0-9]{2}Z")) << expiration;
  EXPECT_EQ(given, Json({{"version", 1},
                         {"identityId", known.identityId},
                         {"isAuthenticated", true},
                         {"credentials",
                          {{"accessKeyId", known.credentials.accessKeyId},
                           {"secretAccessKey", known.credentials.secretAccessKey},
                           {"sessionToken", known.credentials.sessionToken},
                           {"expiration", expiration}}}}));
}

TEST_F(PageCalls, PresentTheSignInScreens) {
  ask("VelmorAuth", "present", "{mode: 'changePassword'}");
  press("Cancel");
  EXPECT_EQ(answer(), "Error: The operation was cancelled.");

  ask("VelmorAuth", "present", "{mode: 'changePassword'}");
  type("Current password", "Sandbox-Pass-1");
  type("New password", "New-Pass-2");
  type("Confirm password", "New-Pass-2");
  press("Change password");
  press("Close");
  EXPECT_EQ(parseJson(answer()), Json({{"session", signedIn()}}));

  // Another person takes over, and with them another page.
  sandbox.ask("POST", "/users",
              {{"email", "nora@firm.test"}, {"password", "Pass-Word-1"}, {"name", "Nora New"}});
  ask("VelmorAuth", "present");
  signIn("nora@firm.test", "Pass-Word-1");
  reads("Nora New");
}

TEST_F(PageCalls, SignOut) {
  Json last;
  const auto changes = observe<SessionChanged>([&](const auto& event) { last = event.session; });
  signOut();
  EXPECT_EQ(last, Json({{"version", 1}, {"state", "signedOut"}, {"isSignedIn", false}, {"generation", 2}}));
}

TEST_F(PageCalls, LeaveNoDeadPageWhenASignInIsBrokenOff) {
  ask("VelmorAuth", "present", "{provider: 'Google'}");
  sheet().closeSheet();
  sees("Sign in to your Velmor.Law account.");
}
