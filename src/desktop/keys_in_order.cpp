#include "desktop/keys_in_order.h"

#include <dlfcn.h>
#include <gtk/gtk.h>

#include <chrono>
#include <thread>
#include <utility>

#include "platform/gobject.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;
using Time = std::chrono::steady_clock;

// IBus nearly always answers sooner. Were the window drawn meanwhile, each key would take as long as that
// does.
constexpr auto kUsualAnswer = 20ms;
// After this, IBus hangs.
constexpr auto kLongestAnswer = 5s;

/// What IBus gives to GTK, and functions of its library. The program itself isn't linked with it.
struct IBus {
  GObject* bus;
  gboolean (*isConnected)(GObject* bus);
  GDBusConnection* (*connection)(GObject* bus);
  gboolean (*filter)(GtkIMContext* field, GdkEvent* key);
};
IBus ibus;

/// Lets keys pass IBus by until the person enters the field anew.
void leaveOut(GtkIMContext* field) { gtk_im_context_focus_out(field); }

/// While it lives, the main loop leaves aside whatever comes from the desktop, such as keys, clicks and a
/// changed focus: before them stands a source that always has something to do.
class Pause {
 public:
  explicit Pause(GtkIMContext* field)
      : field_(field), desktop_(g_source_ref(g_main_current_source())), barrier_(g_idle_source_new()) {
    g_source_set_callback(barrier_, &Pause::pass, this, nullptr);
    stand(GDK_PRIORITY_EVENTS);
    g_source_attach(barrier_, nullptr);
  }
  Pause(const Pause&) = delete;
  Pause& operator=(const Pause&) = delete;
  ~Pause() {
    g_source_destroy(barrier_);
    g_source_unref(barrier_);
    g_source_set_priority(desktop_, GDK_PRIORITY_EVENTS);
    g_source_unref(desktop_);
  }

 private:
  void stand(int priority) {
    g_source_set_priority(barrier_, priority);
    g_source_set_priority(desktop_, priority + 1);
  }

  static gboolean pass(gpointer self) {
    auto& pause = *static_cast<Pause*>(self);
    std::this_thread::sleep_for(1ms);
    const auto waited = Time::now() - pause.begin_;
    if (waited > kUsualAnswer) pause.stand(G_PRIORITY_LOW);
    if (waited > kLongestAnswer) pause.hangUp();
    return G_SOURCE_CONTINUE;
  }

  /// Ends the wait: the key then counts as one that means nothing to IBus.
  void hangUp() {
    GDBusConnection* connection = ibus.connection(ibus.bus);
    if (!connection) return;
    leaveOut(field_);
    g_dbus_connection_close(connection, nullptr, nullptr, nullptr);
  }

  GtkIMContext* const field_;
  GSource* const desktop_;
  GSource* const barrier_;
  const Time::time_point begin_ = Time::now();
};

gboolean ask(GtkIMContext* context, GdkEvent* key) {
  const auto field = Ref<GtkIMContext>::keep(context);  // Its window may be closed meanwhile.
  // IBus would keep the key until it is back, and then lose it.
  if (!ibus.isConnected(ibus.bus)) leaveOut(field.get());
  const Pause pause(field.get());
  return ibus.filter(field.get(), key);
}

template <class Function>
void find(Function*& function, void* library, const char* name) {
  function = reinterpret_cast<Function*>(dlsym(library, name));
}

}  // namespace

void keepKeysInOrder() {
  const auto field = Ref<GtkIMContext>::adopt(gtk_im_multicontext_new());
  gtk_im_context_reset(field.get());  // Loads what the desktop types with.
  const GType type = g_type_from_name("IBusIMContext");
  void* library = dlopen("libibus-1.0.so.5", RTLD_LAZY | RTLD_NOLOAD);
  if (!g_type_class_peek(type) || !library) return;
  // IBus 1.5.29 brought it, and no longer runs the main loop.
  if (dlsym(library, "ibus_input_context_post_process_key_event")) return;
  find(ibus.isConnected, library, "ibus_bus_is_connected");
  find(ibus.connection, library, "ibus_bus_get_connection");
  ibus.bus = G_OBJECT(g_object_new(g_type_from_name("IBusBus"), nullptr));  // There is only one.
  auto* fields = static_cast<GtkIMContextClass*>(g_type_class_ref(type));
  ibus.filter = std::exchange(fields->filter_keypress, &ask);
}

}  // namespace velmor
