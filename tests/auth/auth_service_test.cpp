#include "auth/auth_service.h"

#include <gtest/gtest.h>

#include "support/session_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using AuthService = SessionTest;
using Kind = NativeAuthFailure::Kind;

}  // namespace

TEST_F(AuthService, SignsInAndIsStillSignedInAtTheNextLaunch) {
  EXPECT_EQ(state(), "signedOut");
  const auto session = std::get<NativeSessionSnapshot>(await(signIn()));
  EXPECT_EQ(session.state, "signedIn");
  EXPECT_EQ(fenceOwner(), "anna");
  EXPECT_EQ(activeAccount(), "anna");
  EXPECT_EQ(service->userAttributes().at("attributes").at("email"), "anna@velmor.test");

  launch();
  EXPECT_EQ(await(service->localSession()).state, "offline");
  EXPECT_EQ(activeAccount(), "anna");
  EXPECT_EQ(await(service->idToken()), *session.idToken);
}

TEST_F(AuthService, AFirstLaunchForgetsTheSessionOfAnEarlierInstallation) {
  (void)await(signIn());
  remove_all(folder.path() / "VelmorDesktopAuth");
  launch();
  EXPECT_EQ(state(), "signedOut");
  EXPECT_FALSE(keys.items.contains("verified-owner"));
  EXPECT_FALSE(identity.user);
}

TEST_F(AuthService, ADamagedUserCountsAsSignedOut) {
  (void)await(signIn());
  for (const auto* damaged : {"", "[]", R"({"userId":"anna"})", R"({"userId":"anna","username":7})"}) {
    keys.items["verified-owner"] = bytesOf(damaged);
    keys.items["logout-lock"] = {0};
    launch();
    EXPECT_EQ(await(service->localSession()).state, "signedOut") << damaged;
    EXPECT_FALSE(keys.items.contains("verified-owner"));
    EXPECT_EQ(keys.items["logout-lock"], Bytes{1});
  }
}

TEST_F(AuthService, ALockedKeyringAtLaunchSignsNobodyOut) {
  (void)await(signIn());
  const auto items = keys.items;
  keys.refusesReading = true;
  launch();
  EXPECT_EQ(failureOf(service->localSession()), Kind::keychain);
  EXPECT_EQ(failureOf(service->getSession()), Kind::keychain);
  EXPECT_EQ(keys.items, items);
  keys.refusesReading = false;
  EXPECT_EQ(state(), "signedIn");
}

// Whichever write fails, also while the sign-in is taken back: neither this run nor the next launch may
// open the account of a sign-in that was reported as failed.
TEST_F(AuthService, ASignInThatTheKeyringFailsOpensNothing) {
  int person = 0;
  for (const bool staysBroken : {false, true}) {
    for (const bool somebodyBefore : {false, true}) {
      int write = 1;
      for (;; ++write) {
        if (somebodyBefore) (void)await(signIn("anna"));
        const auto newcomer = "person" + std::to_string(++person);
        keys.failingWrite = write;
        keys.staysBroken = staysBroken;
        const auto attempt = signIn(newcomer);
        if (keys.failingWrite > 0) break;  // All of them were tried.

        EXPECT_EQ(failureOf(attempt), Kind::keychain);
        EXPECT_EQ(activeAccount(), "");
        keys.repair();
        runReady();
        EXPECT_FALSE(identity.user);
        launch();
        const auto remembered = await(service->localSession()).principal;
        EXPECT_TRUE(!remembered || remembered->userId == "anna") << "after write " << write;
        EXPECT_EQ(state(), "signedOut");
      }
      EXPECT_GT(write, 1);
      EXPECT_EQ(state(), "signedIn");
      keys.repair();
      (void)await(signOut());
    }
  }
}

TEST_F(AuthService, ASignOutThatTheKeyringFailsLastsAllTheSame) {
  for (const bool staysBroken : {false, true}) {
    int write = 1;
    for (;; ++write) {
      (void)await(signIn());
      keys.failingWrite = write;
      keys.staysBroken = staysBroken;
      const auto attempt = signOut();
      if (keys.failingWrite > 0) break;

      EXPECT_EQ(failureOf(attempt), Kind::keychain);
      EXPECT_EQ(state(), "signedOut");
      keys.repair();
      launch();
      EXPECT_EQ(await(service->localSession()).state, "signedOut") << "after write " << write;
      EXPECT_FALSE(keys.items.contains("verified-owner"));
    }
    EXPECT_EQ(write, 3);  // The lock, the user.
    keys.repair();
  }
}

TEST_F(AuthService, ASignInAfterAFailedSignOutIsRemembered) {
  (void)await(signIn());
  keys.refusesWriting = true;
  EXPECT_EQ(failureOf(signOut()), Kind::keychain);
  keys.repair();
  (void)await(signIn());
  launch();
  EXPECT_EQ(state(), "signedIn");
}

TEST_F(AuthService, RefreshingWritesNothingThatIsAlreadyKept) {
  (void)await(signIn());
  keys.calls.clear();
  EXPECT_EQ(await(service->getSession(true)).state, "signedIn");
  EXPECT_TRUE(keys.calls.empty());
}
