#include "app/desktop_lifecycle.h"

#include "auth/session.h"
#include "platform/sleep.h"
#include "research/scc_credential_store.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;
constexpr auto kInterval = 10min;

}  // namespace

void DesktopLifecycle::start() {
  observers_.push_back(
      observe<NetworkStateChanged>([this](const auto& event) { networkChanged(event.connected); }));
  observers_.push_back(observe<MobileAccountChanged>([this](const auto&) { requestRefresh(); }));
  // Research stops for this, and a refresh would bring it back.
  observers_.push_back(observe<SystemWillSleep>([this](const auto&) {
    next_.cancel();
    configuring_.cancel();
    refresh_.cancel();
  }));
  // Research has stopped for these, and one that runs may be past the step that brings it back.
  observers_.push_back(observe<SystemDidWake>([this](const auto&) { startRefresh(); }));
  observers_.push_back(observe<SCCCredentialsChanged>([this](const auto&) { startRefresh(); }));
  observers_.push_back(observe<SessionChanged>([this](const SessionChanged& event) {
    if (optionalText(event.session, "state") == "offline") sessionOutOfReach();
  }));
  timer_ = spawn([this]() -> Task<> { co_await refreshRegularly(); });
  // Whoever watches the network hears only of changes.
  notify(NetworkStateChanged{with_.network.connected()});
}

void DesktopLifecycle::networkChanged(bool connected) {
  with_.updates.setNetworkAvailable(connected);
  configuring_ = spawn([this, connected]() -> Task<> {
    co_await outcome(with_.isSigningIn() ? with_.auth.localSession(!connected)
                                         : with_.auth.configure(!connected));
    co_await stopIfCancelled();
    // One that runs may still wait for the network that is gone.
    startRefresh();
  });
}

/// Whoever asked for the session may have met a moment without an answer, or not know yet of the network.
void DesktopLifecycle::sessionOutOfReach() {
  if (with_.network.connected() && !refresh_.runs() && !next_.runs()) tryAgain();
}

Task<> DesktopLifecycle::refreshRegularly() {
  for (;;) {
    co_await with_.clock.sleep(kInterval);
    requestRefresh();
  }
}

void DesktopLifecycle::requestRefresh() {
  if (!refresh_.runs()) refresh();
}

void DesktopLifecycle::startRefresh() {
  pause_.reset();
  refresh();
}

void DesktopLifecycle::refresh() {
  next_.cancel();
  if (!with_.network.connected() || with_.isSigningIn()) return;
  refresh_ = spawn([this]() -> Task<> {
    const auto session = co_await outcome(with_.auth.getSession(false, !with_.network.connected()));
    co_await stopIfCancelled();
    const auto state = session.succeeded() ? session.value().state : "unknown";
    if (state == "signedIn") {
      pause_.reset();
      co_await with_.refreshContent();
    } else if (state != "signedOut") {
      tryAgain();
    }
  });
}

/// A network that is there may lead nowhere yet, and nothing tells when it does.
void DesktopLifecycle::tryAgain() {
  next_ = spawn([this]() -> Task<> {
    co_await with_.clock.sleep(pause_.next());
    requestRefresh();
  });
}

}  // namespace velmor
