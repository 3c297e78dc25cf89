#include "support/session_journey.h"

#include <gtest/gtest.h>

#include "identity/ui_error.h"

using namespace velmor;
using namespace velmor::test;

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

TEST_F(SessionJourney, ASessionThatHasEndedElsewhereMakesNoPasswordIncorrect) {
  (void)await(service->signIn("ada@example.test", "Sandbox-Pass-1", "form"));
  EXPECT_THROW(await(service->changePassword("Wrong-Pass-1", "Sandbox-Pass-2")), NativeAuthUIError);
  sandbox.ask("POST", "/sessions/end");
  EXPECT_EQ(failureOf(service->changePassword("Sandbox-Pass-1", "Sandbox-Pass-2")),
            NativeAuthFailure::Kind::signedOut);
}
