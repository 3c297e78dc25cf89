/*
 * Runs a mock of the desktop's session manager on a private bus, so that a test can count the
 * requests not to end the session. The constructor needs the bus first, then the mock process,
 * then its methods, and registers an application last. `Inhibit` and `Uninhibit` move one counter
 * inside the mock, and `holds` reads it over the bus.
 */
#pragma once

#include <adwaita.h>

#include "platform/gio.h"
#include "support/bus.h"
#include "support/private_keyring.h"

namespace velmor::test {

/// A desktop's session manager on a bus of the test's own, and a program that it knows. Make it before
/// anything else that uses the bus.
class PlayedSessionManager {
 public:
  PlayedSessionManager() {
    GlibCheck error;
    manager_ =
        Ref<GSubprocess>::adopt(g_subprocess_new(G_SUBPROCESS_FLAGS_STDOUT_SILENCE, error, "/usr/bin/python3",
                                                 "-m", "dbusmock", kName, kObject, kName, nullptr));
    error.raise();
    // The process has only just been started; until it owns the name, the next call would reach
    // nobody.
    waitForName(kName);
    // The counter does not exist before the first `Inhibit`, hence the default of 0. The first
    // call returns 1 as its cookie, and `Uninhibit` lowers the count whatever cookie it gets.
    call("org.freedesktop.DBus.Mock", "AddMethods", g_variant_new_parsed(R"(('org.gnome.SessionManager', [
      ('Inhibit', 'susu', 'u', 'self.holds = getattr(self, "holds", 0) + 1; ret = self.holds'),
      ('Uninhibit', 'u', '', 'self.holds -= 1'),
      ('Holds', '', 'u', 'ret = getattr(self, "holds", 0)')]))"));
    program_ =
        Ref<AdwApplication>::adopt(adw_application_new("law.velmor.test", G_APPLICATION_DEFAULT_FLAGS));
    g_application_register(G_APPLICATION(program_.get()), nullptr, error);
    error.raise();
  }
  ~PlayedSessionManager() { g_subprocess_force_exit(manager_.get()); }
  PlayedSessionManager(const PlayedSessionManager&) = delete;

  /// How many reasons it was given not to end the session.
  guint holds() const {
    guint number = 0;
    g_variant_get(call(kName, "Holds", nullptr).get(), "(u)", &number);
    return number;
  }

 private:
  static constexpr auto kName = "org.gnome.SessionManager";
  static constexpr auto kObject = "/org/gnome/SessionManager";

  static Owned<GVariant, g_variant_unref> call(const char* interface, const char* method,
                                               GVariant* parameters) {
    GlibCheck error;
    const auto bus = Ref<GDBusConnection>::adopt(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, error));
    Owned<GVariant, g_variant_unref> reply(
        g_dbus_connection_call_sync(bus.get(), kName, kObject, interface, method, parameters, nullptr,
                                    G_DBUS_CALL_FLAGS_NONE, 5000, nullptr, error));
    // Raised before the return, so callers can unpack the reply without a check for null.
    error.raise();
    return reply;
  }

  // Declared first, so the bus is there before the mock starts and outlasts the other members.
  PrivateKeyring bus_{PrivateKeyring::Start::missing};
  Ref<GSubprocess> manager_;
  Ref<AdwApplication> program_;
};

}  // namespace velmor::test
