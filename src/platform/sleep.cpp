/*
 * Passes the login service's `PrepareForSleep` signal on as notifications and delays sleep while
 * work is finished. `begin` connects to the system bus, subscribes and takes an inhibitor. Before
 * sleep, `finishWork` waits for lasting work and lets go of the inhibitor; after waking, `renew`
 * takes another. Tasks started by a signal share ownership of the Watch, so it lives until they
 * end.
 */
#include "platform/sleep.h"

#include <gio/gunixfdlist.h>
#include <unistd.h>

#include <chrono>

#include "core/notifications.h"
#include "core/spawn.h"
#include "platform/connections_lost.h"
#include "platform/gio.h"
#include "platform/network_state.h"

using namespace std::chrono_literals;

namespace velmor {
namespace {

// The wait in `finishWork` ends after this time even if the work has not.
constexpr auto kLongestDelay = 3s;
constexpr auto kService = "org.freedesktop.login1";
constexpr auto kObject = "/org/freedesktop/login1";
constexpr auto kInterface = "org.freedesktop.login1.Manager";

/// Sleep is held back as long as this is open.
class Inhibitor {
 public:
  // Takes over the descriptor and closes it in the end, which is what tells the login service to
  // go on.
  explicit Inhibitor(int descriptor) : descriptor_(descriptor) {}
  ~Inhibitor() { ::close(descriptor_); }
  Inhibitor(const Inhibitor&) = delete;

 private:
  int descriptor_;
};

// Mode "delay" puts sleep off for a limited time, where "block" would forbid it.
Task<std::shared_ptr<Inhibitor>> inhibit(Ref<GDBusConnection> bus) {
  co_return co_await gioCall<std::shared_ptr<Inhibitor>>(
      [bus](auto* stop, auto ready, auto data) {
        g_dbus_connection_call_with_unix_fd_list(
            bus.get(), kService, kObject, kInterface, "Inhibit",
            g_variant_new("(ssss)", "sleep", "Velmor.Law", "Saving your work", "delay"),
            G_VARIANT_TYPE("(h)"), G_DBUS_CALL_FLAGS_NONE, -1, nullptr, stop, ready, data);
      },
      [](auto* connection, auto* result, auto** error) -> std::shared_ptr<Inhibitor> {
        GUnixFDList* list = nullptr;
        const Owned<GVariant, g_variant_unref> reply(g_dbus_connection_call_with_unix_fd_list_finish(
            G_DBUS_CONNECTION(connection), &list, result, error));
        // Adopted before the check, so that the list is released on the early return too.
        const auto descriptors = Ref<GUnixFDList>::adopt(list);
        if (!reply || !descriptors) return nullptr;
        // Taken out, because the list would keep a descriptor of its own open.
        const GText taken(reinterpret_cast<char*>(g_unix_fd_list_steal_fds(descriptors.get(), nullptr)));
        // The array holds the one descriptor that `Inhibit` hands out, followed by -1. Freeing the
        // array does not close the descriptor, which now belongs to the Inhibitor.
        return std::make_shared<Inhibitor>(*reinterpret_cast<const int*>(taken.get()));
      });
}

}  // namespace

class SleepWatch::Watch : public std::enable_shared_from_this<Watch> {
 public:
  explicit Watch(Clock& clock) : clock_(clock) {}
  ~Watch() {
    // Still 0 if `begin` did not get as far as subscribing; there may be no bus then either.
    if (subscription_ != 0) g_dbus_connection_signal_unsubscribe(bus_.get(), subscription_);
  }
  Watch(const Watch&) = delete;

  Task<> begin() {
    bus_ = co_await gioCall<Ref<GDBusConnection>>(
        [](auto* stop, auto ready, auto data) { g_bus_get(G_BUS_TYPE_SYSTEM, stop, ready, data); },
        [](auto*, auto* result, auto** error) {
          return Ref<GDBusConnection>::adopt(g_bus_get_finish(result, error));
        });
    // GLib would otherwise end the whole program when the shared bus connection closes.
    g_dbus_connection_set_exit_on_close(bus_.get(), FALSE);
    subscription_ =
        g_dbus_connection_signal_subscribe(bus_.get(), kService, kInterface, "PrepareForSleep", kObject,
                                           nullptr, G_DBUS_SIGNAL_FLAGS_NONE, &Watch::changed, this, nullptr);
    inhibitor_ = co_await inhibit(bus_);
  }

 private:
  static void changed(GDBusConnection*, const char*, const char*, const char*, const char*,
                      GVariant* parameters, gpointer self) {
    gboolean sleeps = FALSE;
    g_variant_get(parameters, "(b)", &sleeps);
    // The signal brings a bare pointer; the shared one keeps the Watch alive for the task spawned
    // below.
    auto watch = static_cast<Watch*>(self)->shared_from_this();
    if (sleeps) {
      // Goes out before `finishWork` begins to wait, so that work spawned in response can be among
      // what it waits for.
      notify(SystemWillSleep{});
      spawn(std::move(watch), &Watch::finishWork);
    } else {
      // Old connections are reported as doubtful and lost before waking is announced, so that
      // those who start again on waking come after that.
      notify(ConnectionsInDoubt{});
      notify(ConnectionsLost{});
      notify(SystemDidWake{});
      spawn(std::move(watch), &Watch::renew);
    }
  }

  // `outcome` turns a failure or a timeout into a value that is ignored, so the inhibitor is
  // released in those cases too.
  Task<> finishWork() {
    (void)co_await outcome(within(clock_, kLongestDelay, lastingWork()));
    inhibitor_.reset();
  }
  // The earlier inhibitor was given up for the last sleep, so the next one needs its own.
  Task<> renew() { inhibitor_ = co_await inhibit(bus_); }

  Clock& clock_;
  Ref<GDBusConnection> bus_;
  guint subscription_ = 0;
  std::shared_ptr<Inhibitor> inhibitor_;
};

SleepWatch::SleepWatch(Clock& clock) : watch_(std::make_shared<Watch>(clock)) {
  spawn(watch_, &Watch::begin);
}
SleepWatch::~SleepWatch() = default;

}  // namespace velmor
