#include <gtest/gtest.h>

#include "auth/cognito_client.h"
#include "support/sandbox.h"
#include "support/session_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class NoPages : public WebSignIn {
  Task<std::string> present(Page) override {
    throw WebSignInUnreachable();
    co_return "";
  }
};

/// The service with the real identity client, against the sandbox.
class SessionJourney : public SessionTest {
 protected:
  SessionJourney() { restart(); }

  void restart() {
    provider =
        std::make_unique<CognitoClient>(network, keys, CognitoClient::Pages{.google = pages, .apple = pages});
    launch(*provider, network);
  }

  Sandbox sandbox;
  HttpClient network{{.proxy = sandbox.proxy, .authorities = sandbox.authority}};
  NoPages pages;
  std::unique_ptr<CognitoClient> provider;
};

}  // namespace

TEST_F(SessionJourney, SignsInWithACodeStaysSignedInAndLeavesNothingBehind) {
  const auto progress = await(service->signIn("grace@example.test", "Sandbox-Pass-1", "form"));
  EXPECT_EQ(std::get<NativeAuthChallenge>(progress).name, "SMS_MFA");
  EXPECT_EQ(state(), "signedOut");  // Reading the session leaves the sign-in alone.
  const auto code = sandbox.codeFor("+15555550100");
  const auto session = std::get<NativeSessionSnapshot>(await(service->confirmSignIn(code, {}, "form")));

  restart();
  EXPECT_EQ(await(service->localSession()).principal, session.principal);
  EXPECT_EQ(state(), "signedIn");
  EXPECT_TRUE(await(service->getCredentials()).isAuthenticated);

  sandbox.ask("POST", "/sessions/end");
  EXPECT_EQ(await(service->getSession(true)).state, "signedOut");
  (void)await(service->signIn("ada@example.test", "Sandbox-Pass-1", "form"));
  const auto owner = *fence.authorization();
  auto leaving =
      service->signOut(true, owner.ownerId, owner.generation, "0F0E0D0C-0B0A-4908-8706-050403020100");
  EXPECT_EQ(await(std::move(leaving)).state, "signedOut");
  std::erase_if(keys.items, [](const auto& item) { return item.first.starts_with("key."); });
  EXPECT_EQ(keys.items, (std::map<std::string, Bytes>{{"logout-lock", {1}}}));

  await(lastingWork());
  EXPECT_NE(
      sandbox.ask("GET", "/requests")
          .dump()
          .find(
              "DELETE https://api.velmor.test/mobile/v1/installations/0f0e0d0c-0b0a-4908-8706-050403020100"),
      std::string::npos);
}
