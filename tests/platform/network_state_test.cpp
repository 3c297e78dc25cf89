/*
 * Emits GLib's "network-changed" signal by hand on the default monitor and watches how the
 * system's network state answers. The first test listens to the notifications, the second asks the
 * state itself. Both turn the loop until the answer is the expected one, as a report need not take
 * effect at once.
 */
#include "platform/network_state.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

#include "core/clock.h"
#include "core/notifications.h"
#include "platform/connections_lost.h"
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
  // They end loads that are under way, and the computer still has the same way out.
  int losses = 0;
  const auto losing = observe<ConnectionsLost>([&](const auto&) { ++losses; });
  std::vector<bool> seen;
  const auto observer =
      observe<NetworkStateChanged>([&](const auto& event) { seen.push_back(event.connected); });
  const SystemNetworkState system;
  const bool connected = system.connected();
  // Of the four reports the first and third repeat the state before them. Starting connected,
  // `seen` must be false, true, while the doubts count all four.
  for (const bool reported : {connected, !connected, !connected, connected}) {
    report(reported);
    runUntil([&] { return system.connected() == reported; });
  }
  runReady();
  EXPECT_EQ(seen, (std::vector{!connected, connected}));
  EXPECT_EQ(doubts, 4);
  EXPECT_EQ(losses, 0);
}

TEST(NetworkState, IsThereAlsoByTheProxyOfAnOffice) {
  SystemNetworkState system;
  system.set(false);
  report(false);
  await(Clock::system().sleep(std::chrono::seconds(1)));
  EXPECT_FALSE(system.connected());
  // Nothing tells when it is set.
  g_setenv("https_proxy", "http://127.0.0.1:3128", TRUE);
  runUntil([&] { return system.connected(); });
}
