#include "platform/network_state.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

#include "core/notifications.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

TEST(NetworkState, AnnouncesOnlyWhatChangedAndDoubtsConnectionsEachTime) {
  int doubts = 0;
  const auto doubtful = observe<ConnectionsInDoubt>([&](const auto&) { ++doubts; });
  std::vector<bool> seen;
  const auto observer =
      observe<NetworkStateChanged>([&](const auto& event) { seen.push_back(event.connected); });
  const SystemNetworkState system;
  const bool connected = system.connected();
  for (const bool reported : {connected, !connected, !connected, connected}) {
    g_signal_emit_by_name(g_network_monitor_get_default(), "network-changed", reported);
  }
  runReady();
  EXPECT_EQ(seen, (std::vector{!connected, connected}));
  EXPECT_EQ(doubts, 4);
}
