#include "platform/network_state.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

#include "core/clock.h"
#include "core/notifications.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

void report(bool hasWayOut) {
  g_signal_emit_by_name(g_network_monitor_get_default(), "network-changed", hasWayOut);
}

}  // namespace

TEST(NetworkState, AnnouncesOnlyWhatChangedAndDoubtsConnectionsEachTime) {
  int doubts = 0;
  const auto doubtful = observe<ConnectionsInDoubt>([&](const auto&) { ++doubts; });
  std::vector<bool> seen;
  const auto observer =
      observe<NetworkStateChanged>([&](const auto& event) { seen.push_back(event.connected); });
  const SystemNetworkState system;
  const bool connected = system.connected();
  for (const bool reported : {connected, !connected, !connected, connected}) {
    report(reported);
    runUntil([&] { return system.connected() == reported; });
  }
  runReady();
  EXPECT_EQ(seen, (std::vector{!connected, connected}));
  EXPECT_EQ(doubts, 4);
}

TEST(NetworkState, IsThereAlsoByTheProxyOfAnOffice) {
  SystemNetworkState system;
  system.set(false);
  // At first its name can't be looked up yet.
  g_setenv("https_proxy", "http://nowhere.invalid:3128", TRUE);
  report(false);
  await(Clock::system().sleep(std::chrono::seconds(1)));
  EXPECT_FALSE(system.connected());
  g_setenv("https_proxy", "http://127.0.0.1:3128", TRUE);
  runUntil([&] { return system.connected(); });
}
