#include "desktop/keys_in_order.h"

#include <dlfcn.h>
#include <gtk/gtk.h>

#include <chrono>
#include <fstream>
#include <thread>
#include <utility>

#include "core/growing_pause.h"
#include "platform/gobject.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

// After this, IBus hangs. It nearly always answers within 20 ms.
constexpr auto kLongestAnswer = 5s;
// For so long after it has connected, IBus may still lose keys.
constexpr auto kGettingReady = 1s;

/// IBus as GTK knows it. The program isn't linked with its library.
struct IBus {
  GObject* bus = nullptr;
  GDBusConnection* (*connection)(GObject* bus) = nullptr;
  const char* (*addressFile)() = nullptr;
  gboolean (*filter)(GtkIMContext* field, GdkEvent* key) = nullptr;
  std::chrono::steady_clock::time_point connected;
  bool answers = true;  // Whether it has answered a key since it last hung.
  GrowingPause pause{30s, 10min};

  bool ready() const {
    return connection(bus) && std::chrono::steady_clock::now() - connected > kGettingReady;
  }
} ibus;

/// The field that does without IBus until that is back.
GtkIMContext* leftOut = nullptr;

/// What a person had begun there stays.
void leaveOut(GtkIMContext* field) {
  gtk_im_context_focus_out(field);
  g_set_weak_pointer(&leftOut, field);
}

/// IBus's library connects anew only when the file with the address changes. So the first letter there is
/// written once more.
gboolean connectAgain(gpointer) {
  std::fstream file(ibus.addressFile(), std::ios::in | std::ios::out);
  const int letter = file.get();
  file.seekp(0).put(static_cast<char>(letter));
  return G_SOURCE_REMOVE;
}

/// Each time costs the person a key that takes long, so one that has not answered since is left alone for
/// longer and longer.
void disconnectForAWhile(GDBusConnection* line) {
  const auto pause = std::exchange(ibus.answers, false) ? 1s : ibus.pause.next();
  g_dbus_connection_close(line, nullptr, nullptr, nullptr);
  g_timeout_add(static_cast<guint>(std::chrono::duration_cast<std::chrono::milliseconds>(pause).count()),
                &connectAgain, nullptr);
}

/// While it lives, whatever comes from the desktop waits: keys, clicks, a window's end. The main loop doesn't
/// get to it, because before it stands something that is always ready. Nor does it get to drawing, with which
/// GTK hands out the keys that wait on Wayland, or to our tasks, which could close the key's own window.
class Pause {
 public:
  explicit Pause(GtkIMContext* field)
      : field_(field),
        desktop_(g_source_ref(g_main_current_source())),
        priority_(g_source_get_priority(desktop_.get())),
        barrier_(g_idle_source_new()) {
    g_source_set_callback(barrier_.get(), &Pause::hold, this, nullptr);
    g_source_set_priority(barrier_.get(), GDK_PRIORITY_EVENTS);
    g_source_set_priority(desktop_.get(), GDK_PRIORITY_EVENTS + 1);
    g_source_attach(barrier_.get(), nullptr);
  }
  Pause(const Pause&) = delete;
  Pause& operator=(const Pause&) = delete;
  ~Pause() {
    g_source_destroy(barrier_.get());
    g_source_set_priority(desktop_.get(), priority_);
  }

 private:
  using Source = Owned<GSource, g_source_unref>;

  static gboolean hold(gpointer self) {
    const auto& pause = *static_cast<const Pause*>(self);
    std::this_thread::sleep_for(1ms);
    if (std::chrono::steady_clock::now() - pause.begin_ > kLongestAnswer) pause.hangUp();
    return G_SOURCE_CONTINUE;
  }

  /// GTK then goes on with the key as with one that IBus has no use for.
  void hangUp() const {
    if (field_ == leftOut) return;
    leaveOut(field_);
    if (auto* line = ibus.connection(ibus.bus)) disconnectForAWhile(line);
  }

  GtkIMContext* const field_;
  const Source desktop_;
  const int priority_;
  const Source barrier_;
  const std::chrono::steady_clock::time_point begin_ = std::chrono::steady_clock::now();
};

gboolean ask(GtkIMContext* context, GdkEvent* key) {
  const auto field = Ref<GtkIMContext>::keep(context);  // Its window may go meanwhile.
  // Without a connection IBus keeps the keys, and loses them.
  if (!ibus.ready()) {
    leaveOut(context);
  } else if (context == leftOut) {
    gtk_im_context_focus_in(context);
    g_clear_weak_pointer(&leftOut);
  }
  const Pause pause(context);
  const gboolean used = ibus.filter(context, key);
  if (context != leftOut) {
    ibus.answers = true;
    ibus.pause.reset();
  }
  return used;
}

/// Steps in between GTK and IBus, if the desktop types with that.
void stepIn() {
  if (ibus.filter) return;
  // If IBus is the first to need this, it may wait 25 s for the session bus, because GLib is locked
  // meanwhile.
  g_vfs_get_default();
  const auto field = Ref<GtkIMContext>::adopt(gtk_im_multicontext_new());
  gtk_im_context_reset(field.get());  // Loads what the desktop types with.
  const GType type = g_type_from_name("IBusIMContext");
  void* library = dlopen("libibus-1.0.so.5", RTLD_LAZY | RTLD_NOLOAD);
  if (!g_type_class_peek(type) || !library) return;
  // From 1.5.29 on, which brought this, IBus runs no main loop of its own.
  if (dlsym(library, "ibus_input_context_post_process_key_event")) return;
  ibus.connection = reinterpret_cast<decltype(ibus.connection)>(dlsym(library, "ibus_bus_get_connection"));
  ibus.addressFile = reinterpret_cast<decltype(ibus.addressFile)>(dlsym(library, "ibus_get_socket_path"));
  ibus.bus = G_OBJECT(g_object_new(g_type_from_name("IBusBus"), nullptr));  // There is only one.
  connect<void(GObject*)>(ibus.bus, "connected",
                          [](auto*) { ibus.connected = std::chrono::steady_clock::now(); });
  auto* fields = static_cast<GtkIMContextClass*>(g_type_class_ref(type));
  ibus.filter = std::exchange(fields->filter_keypress, &ask);
}

}  // namespace

void keepKeysInOrder() {
  stepIn();
  // Some desktops turn to IBus when a person adds a language.
  connect<void(GtkSettings*, GParamSpec*)>(gtk_settings_get_default(), "notify::gtk-im-module",
                                           [](auto*, auto*) { stepIn(); });
}

}  // namespace velmor
