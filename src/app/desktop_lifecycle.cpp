#include "app/desktop_lifecycle.h"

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
  observers_.push_back(observe<SystemWillSleep>([this](const auto&) { refresh_.cancel(); }));
  // Research has stopped for these, and one that runs may be past the step that brings it back.
  observers_.push_back(observe<SystemDidWake>([this](const auto&) { startRefresh(); }));
  observers_.push_back(observe<SCCCredentialsChanged>([this](const auto&) { startRefresh(); }));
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

Task<> DesktopLifecycle::refreshRegularly() {
  for (;;) {
    co_await with_.clock.sleep(kInterval);
    requestRefresh();
  }
}

void DesktopLifecycle::requestRefresh() {
  if (!refresh_.runs()) startRefresh();
}

void DesktopLifecycle::startRefresh() {
  if (!with_.network.connected() || with_.isSigningIn()) return;
  refresh_ = spawn([&auth = with_.auth, refreshContent = with_.refreshContent]() -> Task<> {
    const auto session = co_await auth.getSession();
    if (session.state == "signedIn") co_await refreshContent();
  });
}

}  // namespace velmor
