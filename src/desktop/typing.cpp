#include "desktop/typing.h"

#include <utility>

namespace velmor {
namespace {

/// Neither a key by itself that moves or chooses something, nor a command.
bool isText(guint key, GdkModifierType modifiers) {
  constexpr int kCommand = GDK_CONTROL_MASK | GDK_ALT_MASK | GDK_SUPER_MASK | GDK_META_MASK;
  return gdk_keyval_to_unicode(key) != 0 && (modifiers & kCommand) == 0;
}

/// Nothing but the pointer's look tells the fields of a page from the rest of it.
bool isOverText(GtkWidget* window, double x, double y) {
  GtkWidget* at = gtk_widget_pick(window, x, y, GTK_PICK_DEFAULT);
  GdkCursor* pointer = at ? gtk_widget_get_cursor(at) : nullptr;
  return pointer && g_strcmp0(gdk_cursor_get_name(pointer), "text") == 0;
}

/// Hears what is for others, before they do.
void overhear(GtkWindow* window, GtkEventController* controller) {
  gtk_event_controller_set_propagation_phase(controller, GTK_PHASE_CAPTURE);
  gtk_widget_add_controller(GTK_WIDGET(window), controller);
}

}  // namespace

Typing::Typing(std::function<bool(GtkWindow*)> counts, Clock& clock)
    : typed_(std::make_shared<Typed>(std::move(counts), clock)) {
  const auto added = [typed = typed_](GListModel* all, guint first, guint, guint count) {
    for (guint at = first; at < first + count; ++at) {
      watch(Ref<GtkWindow>::adopt(GTK_WINDOW(g_list_model_get_item(all, at))).get(), typed);
    }
  };
  GListModel* all = gtk_window_get_toplevels();
  added(all, 0, 0, g_list_model_get_n_items(all));
  windows_ = connectWhile<void(GListModel*, guint, guint, guint)>(all, "items-changed", added);
}

void Typing::watch(GtkWindow* window, const std::shared_ptr<Typed>& typed) {
  // The window may outlive whoever asks.
  const auto note = [window, watched = std::weak_ptr(typed)] {
    const auto open = watched.lock();
    if (open && open->counts(window)) open->latest = open->clock.now();
  };
  GtkEventController* keys = gtk_event_controller_key_new();
  overhear(window, keys);
  connect<gboolean(GtkEventControllerKey*, guint, guint, GdkModifierType)>(
      keys, "key-pressed", [note](auto*, guint key, guint, auto modifiers) -> gboolean {
        if (isText(key, modifiers)) note();
        return FALSE;
      });
  GtkGesture* clicks = gtk_gesture_click_new();
  overhear(window, GTK_EVENT_CONTROLLER(clicks));
  connect<void(GtkGestureClick*, int, double, double)>(clicks, "pressed",
                                                       [note, window](auto*, int, double x, double y) {
                                                         if (isOverText(GTK_WIDGET(window), x, y)) note();
                                                       });
}

}  // namespace velmor
