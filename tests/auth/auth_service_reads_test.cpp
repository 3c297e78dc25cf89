#include <gtest/gtest.h>

#include "identity/identity_error.h"
#include "support/session_fixture.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

using Reason = IdentityServiceReason;
using Kind = NativeAuthFailure::Kind;

class AuthReads : public SessionTest {
 protected:
  AuthReads() { (void)await(signIn()); }

  void refuse(IdentityClientError::Kind kind, std::optional<Reason> reason = {}) {
    identity.refusal = std::make_exception_ptr(IdentityClientError(kind, "refused", reason));
  }
};

}  // namespace

TEST_F(AuthReads, CallersShareOneRefresh) {
  identity.calls.clear();
  identity.hold();
  const auto first = start(service->getSession());
  const auto forced = start(service->getSession(true));
  identity.release();
  EXPECT_EQ(await(first), await(forced));
  EXPECT_EQ(identity.calls, std::vector<std::string>{"fetchTokens"});
}

TEST_F(AuthReads, WithoutANetworkTheRememberedUserWorksOffline) {
  refuse(IdentityClientError::Kind::service, Reason::network);
  EXPECT_EQ(state(), "offline");

  const auto session = await(service->configure(true));
  EXPECT_EQ(session.state, "offline");
  EXPECT_EQ(session.principal->userId, "anna");
  EXPECT_FALSE(session.idToken);
  EXPECT_EQ(failureOf(service->idToken()), Kind::offline);
  EXPECT_EQ(failureOf(service->principal()), Kind::signedOut);
  EXPECT_EQ(failureOf(service->getCredentials()), Kind::offline);
  EXPECT_EQ(failureOf(signIn("bert")), Kind::offline);

  EXPECT_EQ(await(service->configure(false)).state, "signedIn");
}

TEST_F(AuthReads, AnEndedSessionSignsOutAndAnyOtherFailureDoesNot) {
  refuse(IdentityClientError::Kind::unknown);
  EXPECT_THROW((void)state(), std::exception);
  EXPECT_EQ(state(), "signedIn");

  const auto generation = fence.authorization()->generation;
  refuse(IdentityClientError::Kind::sessionExpired);
  EXPECT_EQ(state(), "signedOut");
  EXPECT_TRUE(fence.isCurrent(generation + 1));
  EXPECT_EQ(activeAccount(), "");
}

TEST_F(AuthReads, AnIdentityClientWithoutAUserSignsOut) {
  identity.user.reset();
  EXPECT_EQ(state(), "signedOut");
  EXPECT_FALSE(keys.items.contains("verified-owner"));
}

TEST_F(AuthReads, ARefreshNeverSwitchesTheOwner) {
  identity.user = "eve";
  EXPECT_EQ(failureOf(service->getSession()), Kind::sessionChanged);
  EXPECT_EQ(fenceOwner(), "anna");
  EXPECT_EQ(state(), "signedOut");  // Eve is gone from the identity client, and so are Anna's tokens.
  EXPECT_FALSE(identity.user);
}

TEST_F(AuthReads, ARefreshThatASignOutOrSignInOvertakesChangesNothing) {
  identity.hold();
  const auto refresh = start(service->getSession());
  const auto leaving = signOut();
  EXPECT_EQ(failureOf(refresh), Kind::sessionChanged);
  identity.release();
  (void)await(leaving);
  EXPECT_EQ(state(), "signedOut");

  (void)await(signIn());
  identity.hold();
  const auto second = start(service->getSession());
  const auto arriving = signIn("bert");
  EXPECT_EQ(failureOf(second), Kind::sessionChanged);
  identity.release();
  (void)await(arriving);
  EXPECT_EQ(fenceOwner(), "bert");
}

TEST_F(AuthReads, ASignOutInTheSameStepIsToldAsAChangeOfTheSession) {
  const auto session = *fence.authorization();
  const auto reading =
      spawn([&]() -> Task<NativeSessionSnapshot> { co_return co_await service->getSession(); });
  const auto leaving = spawn([&]() -> Task<NativeSessionSnapshot> {
    co_return co_await service->signOut(false, session.ownerId, session.generation);
  });
  EXPECT_EQ(failureOf(reading), Kind::sessionChanged);
  (void)await(leaving);
}

TEST_F(AuthReads, CredentialsAreKeptUntilTheyAreAboutToExpire) {
  identity.calls.clear();
  EXPECT_TRUE(await(service->getCredentials()).isAuthenticated);
  clock.setWrong(-5h);
  clock.turn(58min);
  (void)await(service->getCredentials());
  EXPECT_EQ(identity.count("fetchCredentials"), 1);
  clock.turn(1min);
  (void)await(service->getCredentials());
  EXPECT_EQ(identity.count("fetchCredentials"), 2);

  (void)await(signOut());
  EXPECT_FALSE(await(service->getCredentials()).isAuthenticated);
}
