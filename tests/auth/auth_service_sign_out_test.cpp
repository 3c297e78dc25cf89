#include <gtest/gtest.h>

#include "identity/identity_error.h"
#include "support/session_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using Kind = NativeAuthFailure::Kind;

class AuthSignOut : public SessionTest {
 protected:
  AuthSignOut() {
    (void)await(signIn());
    heard.clear();
  }
  const std::string anna = sha256Hex("anna");
};

}  // namespace

TEST_F(AuthSignOut, EndsTheSessionAtOnceAndThenEverywhere) {
  std::vector<std::string> announced;
  const auto locked = observe<SessionLocked>([&](const auto&) { announced.emplace_back("locked"); });
  const auto changed =
      observe<SessionChanged>([&](const auto& event) { announced.push_back(event.session.at("state")); });
  const auto signOuts = identity.count("signOut");
  identity.hold();
  const auto leaving = signOut(true);
  EXPECT_EQ(fenceOwner(), "");
  EXPECT_EQ(activeAccount(), "");
  EXPECT_EQ(announced, (std::vector<std::string>{"locked", "signedOut"}));
  EXPECT_EQ(heard, std::vector<std::string>{"session 1 of anna ended"});
  EXPECT_EQ(failureOf(service->signOut(false, "anna", 1)), Kind::sessionChanged);
  const auto reading = start(service->getSession());
  const auto configuring = start(service->configure());
  EXPECT_FALSE(reading.ended());

  identity.release();
  EXPECT_EQ(await(leaving).state, "signedOut");
  EXPECT_EQ(await(reading).state, "signedOut");
  EXPECT_EQ(await(configuring).state, "signedOut");
  EXPECT_EQ(identity.count("signOutEverywhere"), 1);
  EXPECT_EQ(identity.count("signOut"), signOuts);
  EXPECT_THROW((void)service->userAttributes(), NativeAuthFailure);
}

TEST_F(AuthSignOut, ReportsAProviderThatRefusesAndStaysSignedOut) {
  identity.refusal = std::make_exception_ptr(
      IdentityClientError(IdentityClientError::Kind::service, "unreachable", IdentityServiceReason::network));
  EXPECT_THROW((void)await(signOut(true)), IdentityClientError);
  EXPECT_EQ(state(), "signedOut");
  launch();
  EXPECT_EQ(state(), "signedOut");
}

TEST_F(AuthSignOut, HoldsAlsoIfTheProgramEndsWhileTheKeyringHangs) {
  keys.hold();
  const auto arriving = signIn("bert");
  const auto leaving = signOut();

  PlayedKeyStore later;
  later.items = keys.items;
  const auto next = await(SavedSession(later, folder.path()).load());
  EXPECT_EQ(next.principal, std::nullopt);
  EXPECT_TRUE(next.locked);
  keys.release();
  (void)await(leaving);
}

TEST_F(AuthSignOut, IsRefusedToACallerOfAnotherSession) {
  EXPECT_EQ(failureOf(service->signOut(false, "bert", 1)), Kind::sessionChanged);
  EXPECT_EQ(failureOf(service->signOut(false, "anna", 0)), Kind::sessionChanged);
  EXPECT_EQ(state(), "signedIn");
}

TEST_F(AuthSignOut, AnErasedAccountIsSignedOutAndItsDataRemoved) {
  std::string erased;
  const auto observer = observe<AccountErased>([&](const auto& event) { erased = event.ownerId; });
  await(service->eraseAccount("bert"));
  EXPECT_EQ(state(), "signedIn");
  EXPECT_EQ(removedAccounts, std::set{sha256Hex("bert")});
  await(service->eraseAccount("anna"));
  EXPECT_EQ(state(), "signedOut");
  EXPECT_TRUE(removedAccounts.contains(anna));
  EXPECT_EQ(erased, "anna");
}

TEST_F(AuthSignOut, AnErasedAccountLeavesNoRefreshTokenAfterASessionThatEndedByItself) {
  for (const bool launchesAgain : {false, true}) {
    (void)await(signIn("anna"));
    identity.refusal =
        std::make_exception_ptr(IdentityClientError(IdentityClientError::Kind::sessionExpired, "refused"));
    EXPECT_EQ(state(), "signedOut");
    EXPECT_TRUE(identity.user);
    if (launchesAgain) launch();
    await(service->eraseAccount("anna"));
    EXPECT_FALSE(identity.user) << launchesAgain;
  }

  // Whoever has come meanwhile keeps theirs, also while fetching a code.
  identity.question = IdentityChallenge{.name = "SMS_MFA"};
  (void)await(signIn("bert"));
  identity.calls.clear();
  await(service->eraseAccount("anna"));
  (void)await(service->confirmSignIn("123456", {}, "form"));
  await(service->eraseAccount("anna"));
  EXPECT_EQ(state(), "signedIn");
  EXPECT_EQ(identity.count("signOut"), 0);
}

TEST_F(AuthSignOut, AnErasureCutShortIsFinishedByTheNextLaunch) {
  // The program ended right after it had noted the erasure.
  preferences->set("law.velmor.auth.pendingErasure.v1", Json::array({anna}));
  removalFails = true;
  launch();
  EXPECT_EQ(await(service->localSession()).state, "signedOut");
  EXPECT_FALSE(keys.items.contains("verified-owner"));
  runReady();
  removalFails = false;
  launch();
  EXPECT_EQ(state(), "signedOut");
  runReady();
  EXPECT_EQ(removedAccounts, std::set{anna});
  removedAccounts.clear();
  launch();
  EXPECT_EQ(state(), "signedOut");
  runReady();
  EXPECT_TRUE(removedAccounts.empty());
}

TEST_F(AuthSignOut, AnErasureIsFinishedAlsoIfTheLaunchDidNotFindTheList) {
  preferences->set("law.velmor.auth.pendingErasure.v1", Json::array({anna}));
  const auto file = folder.path() / "preferences.json", away = folder.path() / "away.json";
  rename(file, away);
  launch();
  runReady();
  rename(away, file);
  await(service->eraseAccount("bert"));
  EXPECT_EQ(removedAccounts, (std::set{anna, sha256Hex("bert")}));
}

TEST_F(AuthSignOut, AnErasedOwnerWhoReturnsStartsAfresh) {
  removalFails = true;
  await(service->eraseAccount("anna"));
  EXPECT_THROW((void)await(signIn("anna")), OfflineError);
  EXPECT_EQ(state(), "signedOut");
  removalFails = false;
  (void)await(signIn("anna"));
  EXPECT_EQ(removedAccounts, std::set{anna});
  removedAccounts.clear();
  launch();
  EXPECT_EQ(state(), "signedIn");
  EXPECT_TRUE(removedAccounts.empty());
}
