#include "desktop/page_end.h"

#include <webkit/webkit.h>

#include <utility>

#include "platform/gobject.h"

namespace velmor {
namespace {

bool isTab(GdkEvent* key) {
  const guint value = gdk_key_event_get_keyval(key);
  return value == GDK_KEY_Tab || value == GDK_KEY_ISO_Left_Tab;
}

/// The latest that a page was given. Its address stays its own as long as it is held.
Owned<GdkEvent, gdk_event_unref>& latestTab() {
  static Owned<GdkEvent, gdk_event_unref> key;
  return key;
}

/// Before anything else in the widget. `takes` says whether the key ends there.
void onTab(GtkWidget* widget, std::function<bool(GdkEvent*)> takes) {
  GtkEventController* keys = gtk_event_controller_key_new();
  gtk_event_controller_set_propagation_phase(keys, GTK_PHASE_CAPTURE);
  connect<gboolean(GtkEventController*, guint, guint, GdkModifierType)>(
      keys, "key-pressed", [takes = std::move(takes)](auto* controller, auto...) -> gboolean {
        GdkEvent* key = gtk_event_controller_get_current_event(controller);
        return key && isTab(key) && takes(key) ? TRUE : FALSE;
      });
  gtk_widget_add_controller(widget, keys);
}

}  // namespace

void leadOutOnce(GtkWidget* page) {
  onTab(page, [](GdkEvent* key) {
    latestTab().reset(gdk_event_ref(key));
    return false;
  });
  connect<void(GtkWidget*)>(page, "map", [](GtkWidget* shown) {
    constexpr auto kMark = "leads-out-once";
    auto* window = GTK_WINDOW(gtk_widget_get_root(shown));
    if (g_object_get_data(G_OBJECT(window), kMark)) return;
    g_object_set_data(G_OBJECT(window), kMark, window);
    // A page that still has the focus leaves the key to the window.
    onTab(GTK_WIDGET(window), [window](GdkEvent* key) {
      return key == latestTab().get() && !WEBKIT_IS_WEB_VIEW(gtk_window_get_focus(window));
    });
  });
}

}  // namespace velmor
