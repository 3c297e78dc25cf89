/*
 * Drives the lifecycle with wake and sleep notices, network changes and a clock turned by hand,
 * and counts the token and content refreshes that follow. The fixture signs in, starts the
 * lifecycle and clears the counters, so a test sees only what it causes. Work is queued, so
 * runReady has to follow an event before its effect can be checked.
 */
#include "app/desktop_lifecycle.h"

#include <optional>

#include "identity/identity_error.h"
#include "platform/sleep.h"
#include "support/session_fixture.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

class Lifecycle : public SessionTest {
 protected:
  Lifecycle() {
    (void)await(signIn());
    lifecycle->start();
    runReady();
    identity.calls.clear();
    contentRefreshes = 0;
  }
  auto refreshes() const { return identity.count("fetchTokens"); }
  /// The next answer stays away.
  void fail() {
    // The network reason marks the service as out of reach, which leaves the session offline and
    // to be tried again.
    identity.refusal = std::make_exception_ptr(
        IdentityClientError(IdentityClientError::Kind::service, "", IdentityServiceReason::network));
  }

  int contentRefreshes = 0;
  NetworkState network;
  NativeUpdates updates;
  // Declared after what it is built from, so it is destroyed first. Being optional, it can also be
  // ended in the middle of a test.
  std::optional<DesktopLifecycle> lifecycle{
      DesktopLifecycle::Collaborators{.auth = *service,
                                      .updates = updates,
                                      .network = network,
                                      .refreshContent = [this]() -> Task<> {
                                        ++contentRefreshes;
                                        co_return;
                                      },
                                      .clock = clock}};
};

}  // namespace

TEST_F(Lifecycle, KeepsTheSessionFreshOneRefreshAtATime) {
  identity.hold();
  notify(SystemDidWake{});
  // The wake has already begun a refresh that is being held, so the one due after ten minutes must
  // not start a second.
  clock.turn(10min);
  runReady();
  EXPECT_EQ(refreshes(), 1);
  identity.release();
  clock.turn(10min);
  runReady();
  EXPECT_EQ(refreshes(), 2);
}

TEST_F(Lifecycle, BringsNothingBackOnceSleepIsAnnounced) {
  identity.hold();
  clock.turn(10min);
  runReady();
  notify(SystemWillSleep{});
  runReady();
  // The refresh succeeds only after sleep was announced, so the content has to wait for the next
  // wake.
  identity.release();
  runReady();
  EXPECT_EQ(contentRefreshes, 0);
  notify(SystemDidWake{});
  runReady();
  EXPECT_EQ(contentRefreshes, 1);

  // Whoever leaves the office often closes the lid at once.
  identity.hold();
  network.set(false);
  network.set(true);
  runReady();
  notify(SystemWillSleep{});
  runReady();
  identity.release();
  runReady();
  EXPECT_EQ(contentRefreshes, 1);
}

TEST_F(Lifecycle, FollowsTheNetwork) {
  network.set(false);
  runReady();
  lifecycle->requestRefresh();
  runReady();
  // Even an explicit request asks nothing of the service while the network is down.
  EXPECT_EQ(refreshes(), 0);
  EXPECT_EQ(state(), "offline");
  network.set(true);
  runReady();
  EXPECT_EQ(state(), "signedIn");
}

TEST_F(Lifecycle, AsksAgainWhileTheNetworkLeadsNowhere) {
  fail();
  notify(SystemDidWake{});
  runReady();
  // The pause doubles from 2 seconds and stops growing at 30. Each round checks that nothing
  // happens one second early, then lets the attempt fail when it is due.
  for (const auto pause : {2s, 4s, 8s, 16s, 30s, 30s}) {
    const auto before = refreshes();
    clock.turn(pause - 1s);
    runReady();
    EXPECT_EQ(refreshes(), before);
    fail();
    clock.turn(1s);
    runReady();
    EXPECT_EQ(refreshes(), before + 1);
  }
  EXPECT_EQ(contentRefreshes, 0);
  // No failure is set this time, so the attempt succeeds and the content is refreshed for the
  // first time.
  clock.turn(30s);
  runReady();
  EXPECT_EQ(contentRefreshes, 1);
}

TEST_F(Lifecycle, SeesToASessionThatSomebodyElseFindsOutOfReach) {
  std::string shown;
  const auto page = observe<SessionChanged>([&](const auto& event) { shown = event.session.at("state"); });
  // The first round meets a real failure, the second is merely told that it is offline. Both must
  // be followed by a retry after 2 seconds.
  for (const bool saysOffline : {false, true}) {
    if (!saysOffline) fail();
    (void)await(service->getSession(!saysOffline, saysOffline));
    runReady();
    EXPECT_EQ(shown, "offline");
    clock.turn(2s);
    runReady();
    EXPECT_EQ(shown, "signedIn") << saysOffline;
  }
}

TEST_F(Lifecycle, MayEndAsItsTimerGoesOff) {
  clock.turn(10min);
  // The timer is already due but its work has not run yet. Ending the lifecycle here must leave
  // that work without effect.
  lifecycle.reset();
  runReady();
  EXPECT_EQ(refreshes(), 0);
}
