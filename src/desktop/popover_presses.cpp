#include "desktop/popover_presses.h"

#include "platform/gobject.h"

namespace velmor {

void keepFromPopoverPresses(GtkWidget* page) {
  // GTK asks first who came last, so this one comes before the library's own.
  GtkEventController* presses = gtk_event_controller_legacy_new();
  connect<gboolean(GtkEventControllerLegacy*, GdkEvent*)>(
      presses, "event", [page](auto*, GdkEvent* event) -> gboolean {
        const auto type = gdk_event_get_event_type(event);
        const bool isPress = type == GDK_BUTTON_PRESS || type == GDK_TOUCH_BEGIN;
        return isPress && gdk_event_get_surface(event) != gtk_native_get_surface(gtk_widget_get_native(page));
      });
  gtk_widget_add_controller(page, presses);
}

}  // namespace velmor
