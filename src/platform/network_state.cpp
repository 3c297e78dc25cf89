/*
 * Keeps the connected flag in step with the system's routes and, where these lead nowhere, with
 * whether a proxy can be reached. The flag starts with what the network monitor says; after that
 * each "network-changed" signal goes to `Routes`, which first tells listeners what the change
 * means for existing connections. It then ends the running search and either sets the flag or
 * starts a new search. A search repeats until a proxy is in reach or the next signal cancels it.
 */
#include "platform/network_state.h"

#include <chrono>
#include <string_view>
#include <vector>

#include "core/build_settings.h"
#include "core/clock.h"
#include "core/growing_pause.h"
#include "core/notifications.h"
#include "platform/connections_lost.h"
#include "platform/gio.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestLook = 5s;

/// From which the computer would speak to any place outside; empty without a way there. Asking sends nothing,
/// and nobody has the places that it asks for.
std::string addressTowardsOutside() {
  // IPv4 is asked first, so the IPv6 address counts only when there is no IPv4 one.
  for (const char* outside : {"192.0.2.1", "2001:db8::1"}) {
    const auto place = Ref<GSocketAddress>::adopt(g_inet_socket_address_new_from_string(outside, 443));
    const auto socket = Ref<GSocket>::adopt(g_socket_new(
        g_socket_address_get_family(place.get()), G_SOCKET_TYPE_DATAGRAM, G_SOCKET_PROTOCOL_UDP, nullptr));
    // Connecting a datagram socket only makes the kernel choose a route, and with it the local
    // address. Without a route it fails, and the next family gets its turn.
    if (!socket || !g_socket_connect(socket.get(), place.get(), nullptr, nullptr)) continue;
    const auto own = Ref<GSocketAddress>::adopt(g_socket_get_local_address(socket.get(), nullptr));
    if (!own) continue;
    return GText(
               g_inet_address_to_string(g_inet_socket_address_get_address(G_INET_SOCKET_ADDRESS(own.get()))))
        .get();
  }
  return {};
}

Task<std::vector<std::string>> proxiesToService() {
  co_return co_await gioCall<std::vector<std::string>>(
      [](auto* stop, auto ready, auto data) {
        g_proxy_resolver_lookup_async(g_proxy_resolver_get_default(),
                                      std::string(build::kServiceOrigin).c_str(), stop, ready, data);
      },
      [](auto* resolver, auto* result, auto** error) {
        // Null after a failure, which is why the loop tests `each` before it reads through it.
        const Owned<char*, g_strfreev> found(
            g_proxy_resolver_lookup_finish(G_PROXY_RESOLVER(resolver), result, error));
        std::vector<std::string> proxies;
        for (char** each = found.get(); each && *each; ++each) proxies.emplace_back(*each);
        return proxies;
      });
}

Task<bool> isInReach(std::string proxy) {
  // Counts only for a proxy whose address names no port.
  constexpr guint16 kUsualPort = 80;
  GlibCheck error;
  const auto place =
      Ref<GSocketConnectable>::adopt(g_network_address_parse_uri(proxy.c_str(), kUsualPort, error));
  error.raise();
  co_return co_await gioCall<bool>(
      [place](auto* stop, auto ready, auto data) {
        // Asks whether there is a way to the proxy, without connecting to it.
        g_network_monitor_can_reach_async(g_network_monitor_get_default(), place.get(), stop, ready, data);
      },
      [](auto* monitor, auto* result, auto** error) {
        return g_network_monitor_can_reach_finish(G_NETWORK_MONITOR(monitor), result, error) == TRUE;
      });
}

/// In an office, the proxy may be the only way out.
Task<bool> leadsThroughProxy() {
  for (const auto& proxy : co_await proxiesToService()) {
    // This entry means going without a proxy, and the search runs only when the monitor has found
    // no such way.
    if (proxy.starts_with("direct:")) continue;
    // A proxy that fails to parse or to resolve must not end the loop: the next one may work.
    const auto reached = co_await outcome(isInReach(proxy));
    if (reached.succeeded() && reached.value()) co_return true;
  }
  co_return false;
}

/// Keeps the state as the system's routes have it.
class Routes {
 public:
  // The base class already has the monitor's first answer here, so only a computer without a route
  // needs a search.
  explicit Routes(NetworkState& state) : state_(state) {
    if (!state_.connected()) lookForProxy();
  }

  /// Is also told when one network takes the place of another, and without any change.
  void changed(bool leadOut) {
    notify(ConnectionsInDoubt{});
    auto address = addressTowardsOutside();
    // A connection is tied to the address it was opened from. Moving from cable to wireless
    // usually changes that address and announces the loss; a repeated signal with the same address
    // leaves it at doubt.
    if (std::exchange(ownAddress_, address) != address) notify(ConnectionsLost{});
    // Comes before the new state is set, or an old search could still overwrite it.
    search_.cancel();
    leadOut ? state_.set(true) : lookForProxy();
  }

 private:
  /// Nothing tells when the proxy's name can be looked up, or another proxy was set.
  void lookForProxy() {
    search_ = spawn([this]() -> Task<> {
      GrowingPause pause(2s, 30s);
      for (;;) {
        const auto found = co_await outcome(within(Clock::system(), kLongestLook, leadsThroughProxy()));
        // `outcome` may have taken in the cancellation as a mere failure, so this stands between a
        // cancelled search and the state that `changed` has set since.
        co_await stopIfCancelled();
        // Running out of time counts as no proxy.
        state_.set(found.succeeded() && found.value());
        if (state_.connected()) co_return;
        co_await Clock::system().sleep(pause.next());
      }
    });
  }

  NetworkState& state_;
  std::string ownAddress_ = addressTowardsOutside();
  Held<> search_;
};

}  // namespace

// The new value is stored before the notice goes out, so a listener that asks `connected()` sees
// it. Setting the same value again announces nothing.
void NetworkState::set(bool connected) {
  if (std::exchange(connected_, connected) != connected) notify(NetworkStateChanged{connected});
}

SystemNetworkState::SystemNetworkState()
    : NetworkState(g_network_monitor_get_network_available(g_network_monitor_get_default())),
      changes_(connectWhile<void(GNetworkMonitor*, gboolean)>(
          g_network_monitor_get_default(), "network-changed",
          [routes = std::make_shared<Routes>(*this)](auto*, gboolean leadOut) {
            routes->changed(leadOut);
          })) {}

}  // namespace velmor
