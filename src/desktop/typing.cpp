#include "desktop/typing.h"

#include <utility>

namespace velmor {
namespace {

/// Neither a key by itself that moves or chooses something, nor a command.
bool isText(guint key, GdkModifierType modifiers) {
  constexpr int kCommand = GDK_CONTROL_MASK | GDK_ALT_MASK | GDK_SUPER_MASK | GDK_META_MASK;
  return gdk_keyval_to_unicode(key) != 0 && (modifiers & kCommand) == 0;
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
  GtkEventController* keys = gtk_event_controller_key_new();
  // Before whoever the keys are for.
  gtk_event_controller_set_propagation_phase(keys, GTK_PHASE_CAPTURE);
  gtk_widget_add_controller(GTK_WIDGET(window), keys);
  // The window may outlive whoever asks.
  connect<gboolean(GtkEventControllerKey*, guint, guint, GdkModifierType)>(
      keys, "key-pressed",
      [window, watched = std::weak_ptr(typed)](auto*, guint key, guint, auto modifiers) -> gboolean {
        const auto open = watched.lock();
        if (open && isText(key, modifiers) && open->counts(window)) open->latest = open->clock.now();
        return FALSE;
      });
}

}  // namespace velmor
