#include "app/desktop_lifecycle.h"

#include "platform/sleep.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;
constexpr auto kInterval = 10min;

}  // namespace

DesktopLifecycle::~DesktopLifecycle() {
  configuring_.cancel();
  timer_.cancel();
  refresh_.cancel();
}

void DesktopLifecycle::start() {
  observers_.push_back(
      observe<NetworkStateChanged>([this](const auto& event) { networkChanged(event.connected); }));
  observers_.push_back(observe<SystemDidWake>([this](const auto&) { requestRefresh(); }));
  observers_.push_back(observe<MobileAccountChanged>([this](const auto&) { requestRefresh(); }));
  timer_ = spawn([this]() -> Task<> { co_await refreshRegularly(); });
  // Whoever watches the network hears only of changes.
  notify(NetworkStateChanged{with_.network.connected()});
}

void DesktopLifecycle::networkChanged(bool connected) {
  with_.updates.setNetworkAvailable(connected);
  configuring_.cancel();
  configuring_ = spawn([this, connected]() -> Task<> {
    co_await outcome(with_.auth.configure(!connected));
    co_await stopIfCancelled();
    requestRefresh();
  });
}

Task<> DesktopLifecycle::refreshRegularly() {
  for (;;) {
    co_await with_.clock.sleep(kInterval);
    requestRefresh();
  }
}

void DesktopLifecycle::requestRefresh() {
  if (refreshing_ || !with_.network.connected()) return;
  refreshing_ = true;
  refresh_ = spawn([this]() -> Task<> {
    co_await outcome(refresh());
    co_await stopIfCancelled();
    refreshing_ = false;
  });
}

Task<> DesktopLifecycle::refresh() { co_await with_.auth.getSession(); }

}  // namespace velmor
