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

// IBus nearly always answers sooner. Were the window drawn meanwhile, each key would take as long as that
// does.
constexpr auto kUsualAnswer = 20ms;
// After this, IBus hangs.
constexpr auto kLongestAnswer = 5s;

/// IBus as GTK knows it. The program isn't linked with its library.
struct IBus {
  GObject* bus = nullptr;
  GDBusConnection* (*connection)(GObject* bus) = nullptr;
  gboolean (*filter)(GtkIMContext* field, GdkEvent* key) = nullptr;
} ibus;

/// The field does without IBus until a person enters it anew. What they had begun there stays.
void leaveOut(GtkIMContext* field) { gtk_im_context_focus_out(field); }

/// While it lives, whatever comes from the desktop waits: keys, clicks, a window's end. The main loop doesn't
/// get to it, because before it stands something that is always ready.
class Pause {
 public:
  explicit Pause(GtkIMContext* field)
      : field_(field),
        desktop_(g_source_ref(g_main_current_source())),
        priority_(g_source_get_priority(desktop_.get())),
        barrier_(g_idle_source_new()) {
    g_source_set_callback(barrier_.get(), &Pause::hold, this, nullptr);
    holdAt(GDK_PRIORITY_EVENTS);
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

  void holdAt(int priority) {
    g_source_set_priority(barrier_.get(), priority);
    g_source_set_priority(desktop_.get(), priority + 1);
  }

  static gboolean hold(gpointer self) {
    auto& pause = *static_cast<Pause*>(self);
    std::this_thread::sleep_for(1ms);
    const auto waited = std::chrono::steady_clock::now() - pause.begin_;
    if (waited > kUsualAnswer) pause.holdAt(G_PRIORITY_LOW);
    if (waited > kLongestAnswer) pause.hangUp();
    return G_SOURCE_CONTINUE;
  }

  /// GTK then goes on with the key as with one that IBus has no use for.
  void hangUp() const {
    leaveOut(field_);
    if (auto* line = ibus.connection(ibus.bus)) g_dbus_connection_close(line, nullptr, nullptr, nullptr);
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
  if (!ibus.connection(ibus.bus)) leaveOut(context);
  const Pause pause(context);
  return ibus.filter(context, key);
}

/// Steps in between GTK and IBus, if the desktop types with that.
void stepIn() {
  if (ibus.filter) return;
  const auto field = Ref<GtkIMContext>::adopt(gtk_im_multicontext_new());
  gtk_im_context_reset(field.get());  // Loads what the desktop types with.
  const GType type = g_type_from_name("IBusIMContext");
  void* library = dlopen("libibus-1.0.so.5", RTLD_LAZY | RTLD_NOLOAD);
  if (!g_type_class_peek(type) || !library) return;
  // From 1.5.29 on, which brought this, IBus runs no main loop of its own.
  if (dlsym(library, "ibus_input_context_post_process_key_event")) return;
  ibus.connection = reinterpret_cast<decltype(ibus.connection)>(dlsym(library, "ibus_bus_get_connection"));
  ibus.bus = G_OBJECT(g_object_new(g_type_from_name("IBusBus"), nullptr));  // There is only one.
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
