#pragma once

#include <gio/gio.h>

#include <stdexcept>
#include <string>

#include "platform/gio.h"

namespace velmor::test {

inline bool isOnBus(const char* name) {
  GlibCheck error;
  const auto bus = Ref<GDBusConnection>::adopt(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, error));
  error.raise();
  const Owned<GVariant, g_variant_unref> reply(g_dbus_connection_call_sync(
      bus.get(), "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", "NameHasOwner",
      g_variant_new("(s)", name), nullptr, G_DBUS_CALL_FLAGS_NONE, 5000, nullptr, error));
  error.raise();
  gboolean owned = FALSE;
  g_variant_get(reply.get(), "(b)", &owned);
  return owned;
}

/// Waits until a service has come to the session bus, or left it.
inline void waitForName(const char* name, bool present = true) {
  for (int i = 0; i < 1000; ++i) {
    if (isOnBus(name) == present) return;
    g_usleep(10'000);
  }
  throw std::runtime_error(std::string(name) + " did not start or end");
}

}  // namespace velmor::test
