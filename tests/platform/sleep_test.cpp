/*
 * Plays the system's login service on a private bus and checks how the sleep watch holds sleep
 * back. The watch asks for an inhibitor, which is the writing end of a pipe, and the test sees
 * from the reading end whether it is still held. An announced sleep starts lasting work; the
 * inhibitor is let go when that work is done or three seconds have passed. Waking makes the watch
 * take a new one. The three seconds run on a played clock, whereas the bus needs the loop to turn.
 */
#include "platform/sleep.h"

#include <fcntl.h>
#include <gio/gio.h>
#include <gio/gunixfdlist.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <unistd.h>

#include <array>

#include "core/notifications.h"
#include "core/spawn.h"
#include "platform/connections_lost.h"
#include "platform/gio.h"
#include "support/loop.h"
#include "support/played_clock.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

// The four texts come back in `asked`; the "h" that is returned is an index into the descriptors
// sent along with the message.
constexpr auto kInterface = R"(
  <node><interface name="org.freedesktop.login1.Manager">
    <method name="Inhibit">
      <arg type="s" direction="in"/><arg type="s" direction="in"/>
      <arg type="s" direction="in"/><arg type="s" direction="in"/><arg type="h" direction="out"/>
    </method>
  </interface></node>)";

/// The system's login service, on a bus of the test's own.
class PlayedLogin {
 public:
  // The order matters: the address must be set before GIO first connects to the system bus, and
  // the object is registered before the name is taken, so that whoever finds the name can call it.
  PlayedLogin() : bus_(Ref<GTestDBus>::adopt(g_test_dbus_new(G_TEST_DBUS_NONE))) {
    g_test_dbus_up(bus_.get());
    g_setenv("DBUS_SYSTEM_BUS_ADDRESS", g_test_dbus_get_bus_address(bus_.get()), TRUE);
    GlibCheck error;
    connection_ = Ref<GDBusConnection>::adopt(g_bus_get_sync(G_BUS_TYPE_SYSTEM, nullptr, error));
    const Owned<GDBusNodeInfo, g_dbus_node_info_unref> node(g_dbus_node_info_new_for_xml(kInterface, error));
    const GDBusInterfaceVTable table = {&PlayedLogin::inhibit, nullptr, nullptr, {}};
    g_dbus_connection_register_object(connection_.get(), "/org/freedesktop/login1", node->interfaces[0],
                                      &table, this, nullptr, error);
    const Owned<GVariant, g_variant_unref> owned(
        g_dbus_connection_call_sync(connection_.get(), "org.freedesktop.DBus", "/", "org.freedesktop.DBus",
                                    "RequestName", g_variant_new("(su)", "org.freedesktop.login1", 0),
                                    nullptr, G_DBUS_CALL_FLAGS_NONE, 5000, nullptr, error));
    error.raise();
  }
  ~PlayedLogin() {
    ::close(watched_);
    g_test_dbus_stop(bus_.get());
  }
  PlayedLogin(const PlayedLogin&) = delete;

  void announce(bool sleeps) {
    g_dbus_connection_emit_signal(connection_.get(), nullptr, "/org/freedesktop/login1",
                                  "org.freedesktop.login1.Manager", "PrepareForSleep",
                                  g_variant_new("(b)", sleeps), nullptr);
  }
  /// Whether somebody still holds the inhibitor that was given out last.
  bool isHeldBack() const {
    // No events are asked for, but poll reports a hang-up regardless once the last writing end is
    // closed. A result of 0 therefore means that somebody holds it.
    pollfd end{.fd = watched_, .events = 0};
    return watched_ >= 0 && ::poll(&end, 1, 0) == 0;
  }
  std::string asked;

 private:
  // Keeps the reading end, closing the one from the call before, and gives the writing end away.
  // The list owns that descriptor and closes it when freed, so that afterwards only the caller
  // keeps the pipe open.
  static void inhibit(GDBusConnection*, const char*, const char*, const char*, const char*,
                      GVariant* parameters, GDBusMethodInvocation* call, gpointer data) {
    auto* self = static_cast<PlayedLogin*>(data);
    self->asked = GText(g_variant_print(parameters, FALSE)).get();
    std::array<int, 2> pipe{};
    ASSERT_EQ(::pipe2(pipe.data(), O_CLOEXEC), 0);
    ::close(std::exchange(self->watched_, pipe[0]));
    const auto list = Ref<GUnixFDList>::adopt(g_unix_fd_list_new_from_array(&pipe[1], 1));
    g_dbus_method_invocation_return_value_with_unix_fd_list(call, g_variant_new("(h)", 0), list.get());
  }

  Ref<GTestDBus> bus_;
  Ref<GDBusConnection> connection_;
  int watched_ = -1;
};

}  // namespace

TEST(SleepWatch, HoldsSleepBackForLastingWorkUpToThreeSeconds) {
  PlayedLogin login;
  PlayedClock clock;
  const SleepWatch watch(clock);
  runUntil([&] { return login.isHeldBack(); });
  EXPECT_EQ(login.asked, "('sleep', 'Velmor.Law', 'Saving your work', 'delay')");

  Completion<> saved;
  bool awake = true;
  const auto sleeping = observe<SystemWillSleep>([&](const auto&) {
    awake = false;
    spawnLasting([&saved]() -> Task<> { co_await saved.wait(); });
  });
  const auto waking = observe<SystemDidWake>([&](const auto&) { awake = true; });
  int losses = 0;
  const auto losing = observe<ConnectionsLost>([&](const auto&) { ++losses; });

  login.announce(true);
  // The inhibitor is checked after the news has arrived and the loop has run dry, while the work
  // still waits for `saved`.
  runUntil([&] { return !awake; });
  runReady();
  EXPECT_TRUE(login.isHeldBack());
  saved.resolve();
  runUntil([&] { return !login.isHeldBack(); });

  login.announce(false);
  // Waking brings a new inhibitor, and the connections count as lost once for the whole sleep.
  runUntil([&] { return awake && login.isHeldBack(); });
  EXPECT_EQ(losses, 1);

  // A fresh completion, since the resolved one would let the second round's work end at once.
  saved = {};
  login.announce(true);
  runUntil([&] { return !awake; });
  // One millisecond short of the limit sleep is still held back; the next one releases it although
  // the work goes on.
  clock.turn(2999ms);
  runReady();
  EXPECT_TRUE(login.isHeldBack());
  clock.turn(1ms);
  runUntil([&] { return !login.isHeldBack(); });
  // Lets the remaining work end while `saved` still exists.
  saved.resolve();
  runReady();
}

TEST(SleepWatch, DoesWithoutASystemBus) {
  g_setenv("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nowhere", TRUE);
  // A critical message from GLib now aborts the test, so the missing bus has to be handled without
  // one.
  g_log_set_always_fatal(G_LOG_LEVEL_CRITICAL);
  const SleepWatch watch;
  const auto end = std::chrono::steady_clock::now() + 200ms;
  runUntil([&] { return std::chrono::steady_clock::now() > end; });
}
