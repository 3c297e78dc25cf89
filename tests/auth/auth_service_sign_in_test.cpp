#include <gtest/gtest.h>

#include "identity/identity_error.h"
#include "identity/ui_error.h"
#include "support/session_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using AuthSignIn = SessionTest;
using Kind = NativeAuthFailure::Kind;

template <class T>
std::string codeOf(Running<T> running) {
  try {
    (void)await(std::move(running));
  } catch (const NativeAuthUIError& failure) {
    return failure.code();
  }
  return "none";
}

/// The played identity client shows no page, so anything may stand for the window.
Ref<GtkWindow> anyWindow() {
  return Ref<GtkWindow>::adopt(static_cast<GtkWindow*>(g_object_new(G_TYPE_OBJECT, nullptr)));
}

}  // namespace

TEST_F(AuthSignIn, ASecondOneIsBusyAndTheFirstCompletes) {
  identity.hold();
  const auto first = signIn("anna");
  EXPECT_EQ(failureOf(signIn("bert")), Kind::busy);
  identity.next = "anna";
  identity.release();
  (void)await(first);
  EXPECT_EQ(fenceOwner(), "anna");
}

TEST_F(AuthSignIn, APendingChallengeSurvivesSessionReadsAndAWrongCode) {
  (void)await(signIn("anna"));
  identity.question = {.name = "SMS_MFA"};
  const auto progress = await(signIn("bert"));
  EXPECT_EQ(std::get<NativeAuthChallenge>(progress).name, "SMS_MFA");

  identity.calls.clear();
  int announced = 0;
  const auto observer = observe<SessionChanged>([&](const SessionChanged&) { ++announced; });
  EXPECT_EQ(state(), "offline");
  EXPECT_TRUE(identity.calls.empty());
  EXPECT_EQ(announced, 0);

  const auto answer = [&](const char* code, const char* form) {
    return start(service->confirmSignIn(code, {}, form));
  };
  EXPECT_EQ(codeOf(answer("123456", "another form")), "ChallengeExpired");
  identity.refusal = std::make_exception_ptr(IdentityClientError(
      IdentityClientError::Kind::service, "refused", IdentityServiceReason::codeMismatch));
  EXPECT_EQ(codeOf(answer("000000", "form")), "CodeMismatchException");
  EXPECT_EQ(identity.calls, std::vector<std::string>{"confirmSignIn"});
  (void)await(answer("123456", "form"));
  EXPECT_EQ(fenceOwner(), "bert");
  EXPECT_EQ(codeOf(answer("123456", "form")), "ChallengeExpired");
}

TEST_F(AuthSignIn, ADroppedFormTakesItsChallengeAlong) {
  identity.question = {.name = "SMS_MFA"};
  (void)await(signIn());
  service->cancelPendingSignIn("another form");
  service->cancelPendingSignIn("form");
  EXPECT_EQ(codeOf(start(service->confirmSignIn("123456", {}, "form"))), "ChallengeExpired");
}

TEST_F(AuthSignIn, ACancelledOneLeavesNoUserBehindAndTheNextStartsAtOnce) {
  identity.hold();
  auto closed = signIn("anna");
  closed.cancel();
  EXPECT_THROW((void)await(closed), Cancelled);
  const auto next = signIn("bert");
  identity.release();
  (void)await(next);
  EXPECT_EQ(state(), "signedIn");
  EXPECT_EQ(fenceOwner(), "bert");

  identity.hold();
  closed = signIn("carl");
  identity.release();
  closed.cancel();
  runReady();
  EXPECT_FALSE(identity.user);
}

TEST_F(AuthSignIn, ASignOutEndsAHostedSignInAndItsPage) {
  (void)await(signIn("anna"));
  identity.hold();
  const auto hosted = start(service->signIn(NativeSignInProvider::google, {}, anyWindow()));
  const auto leaving = signOut();
  EXPECT_EQ(failureOf(hosted), Kind::sessionChanged);
  identity.release();
  (void)await(leaving);
  EXPECT_EQ(state(), "signedOut");
  EXPECT_FALSE(identity.user);
}

TEST_F(AuthSignIn, ASignOutInTheSameStepIsToldAsAChangeOfTheSession) {
  (void)await(signIn("anna"));
  const auto session = *fence.authorization();
  const auto arriving = spawn([&]() -> Task<NativeAuthService::EmailProgress> {
    co_return co_await service->signIn("bert@velmor.test", "password", "form");
  });
  const auto leaving = spawn([&]() -> Task<NativeSessionSnapshot> {
    co_return co_await service->signOut(false, session.ownerId, session.generation);
  });
  EXPECT_EQ(failureOf(arriving), Kind::sessionChanged);
  (void)await(leaving);
}

TEST_F(AuthSignIn, ASignOutWinsAtEveryStepOfTheKeyring) {
  for (int step = 0;; ++step) {
    (void)await(signIn("anna"));
    keys.hold();
    const auto arriving = signIn("newcomer" + std::to_string(step));
    for (int done = 0; done < step; ++done) {
      keys.release();
      keys.hold();
      runReady();
    }
    if (arriving.ended()) {
      EXPECT_EQ(step, 3);  // Looking for the account's key, storing a new one, storing the user.
      break;
    }
    const auto leaving = signOut();
    EXPECT_EQ(fenceOwner(), "");
    keys.release();
    EXPECT_EQ(failureOf(arriving), Kind::sessionChanged);
    (void)await(leaving);
    EXPECT_EQ(activeAccount(), "");
    launch();
    EXPECT_EQ(await(service->localSession()).state, "signedOut") << "at step " << step;
    EXPECT_FALSE(identity.user);
  }
  keys.release();
}

TEST_F(AuthSignIn, ALocalReadNeverBringsBackTheAccountThatIsBeingReplaced) {
  (void)await(signIn("anna"));
  keys.hold();
  const auto arriving = signIn("bert");
  const auto reading = start(service->localSession());
  keys.release();
  (void)await(arriving);
  EXPECT_EQ(await(reading).principal->userId, "bert");
  EXPECT_EQ(activeAccount(), "bert");
}

TEST_F(AuthSignIn, NobodyGetsTheConnectionsOfThePersonBefore) {
  const auto page = Url::parse("https://app.velmor.test/mobile/integrations/drive?transactionId=ANNAS");
  for (const bool signsOut : {false, true}) {
    (void)await(signIn("anna"));
    runtime->beginConnection(*page);
    // A sign-in can also take the place of a session that still runs.
    if (signsOut) {
      (void)await(signOut());
    } else {
      (void)await(signIn("bert"));
    }
    EXPECT_FALSE(runtime->endConnection(*page));
  }
}

TEST_F(AuthSignIn, ChangingThePasswordGivesTheSession) {
  EXPECT_EQ(failureOf(service->changePassword("old", "new")), Kind::signedOut);
  (void)await(signIn());
  EXPECT_EQ(await(service->changePassword("old", "new")).state, "signedIn");
  (void)await(service->configure(true));
  EXPECT_EQ(failureOf(service->changePassword("old", "new")), Kind::offline);
}

TEST_F(AuthSignIn, AnOperationForAnOwnerRunsAloneAndOnlyInTheirSession) {
  (void)await(signIn("anna"));
  const auto session = *fence.authorization();
  const Completion<int> answer;
  const AsyncFunction<int()> ask = [answer]() -> Task<int> { co_return co_await answer.wait(); };
  const auto operation = start(service->performSDKOperation(session.ownerId, session.generation, ask));
  EXPECT_EQ(failureOf(signIn("bert")), Kind::busy);
  answer.resolve(7);
  EXPECT_EQ(await(operation), 7);
  EXPECT_EQ(failureOf(service->performSDKOperation("bert", session.generation, ask)), Kind::sessionChanged);
}
