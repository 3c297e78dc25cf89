#include "platform/network_state.h"

#include <gio/gio.h>

#include "core/notifications.h"

namespace velmor {

void NetworkState::set(bool connected) {
  if (std::exchange(connected_, connected) != connected) notify(NetworkStateChanged{connected});
}

SystemNetworkState::SystemNetworkState()
    : NetworkState(g_network_monitor_get_network_available(g_network_monitor_get_default())),
      // The signal also comes when one network takes the place of another, and without any change.
      changes_(connectWhile<void(GNetworkMonitor*, gboolean)>(
          g_network_monitor_get_default(), "network-changed", [this](GNetworkMonitor*, gboolean available) {
            notify(ConnectionsInDoubt{});
            set(available);
          })) {}

}  // namespace velmor
