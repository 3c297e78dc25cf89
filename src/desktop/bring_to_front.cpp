#include "desktop/bring_to_front.h"

#include <gdk/wayland/gdkwayland.h>

#include "platform/gobject.h"

namespace velmor {
namespace {

/// A desktop on Wayland raises a window only for a token, which GTK asks for when it starts another program.
void takeLeaveToRaise(GdkDisplay* display) {
  if (!GDK_IS_WAYLAND_DISPLAY(display)) return;
  // Whoever opened a link from another program brought that one's token, and ours would be worth nothing.
  if (gdk_display_get_startup_notification_id(display) && !hasActiveWindow()) return;
  const auto context = Ref<GdkAppLaunchContext>::adopt(gdk_display_get_app_launch_context(display));
  const auto self = Ref<GAppInfo>::adopt(g_app_info_create_from_commandline(
      g_get_prgname(), nullptr, G_APP_INFO_CREATE_SUPPORTS_STARTUP_NOTIFICATION, nullptr));
  const GText token(
      g_app_launch_context_get_startup_notify_id(G_APP_LAUNCH_CONTEXT(context.get()), self.get(), nullptr));
  if (token) gdk_wayland_display_set_startup_notification_id(display, token.get());
}

}  // namespace

bool isInUse(GtkWindow* window) {
  // A window that is hidden while it has the focus stays active for ever.
  return gtk_window_is_active(window) && gtk_widget_get_visible(GTK_WIDGET(window));
}

bool isPartOf(GtkWindow* window, GtkWindow* other) {
  while (window && window != other) window = gtk_window_get_transient_for(window);
  return window;
}

bool hasActiveWindow() {
  const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
  for (GList* item = windows.get(); item; item = item->next) {
    if (isInUse(GTK_WINDOW(item->data))) return true;
  }
  return false;
}

void bringToFront(GtkWindow* window) {
  takeLeaveToRaise(gtk_widget_get_display(GTK_WIDGET(window)));
  gtk_window_unminimize(window);
  gtk_window_present(window);
}

bool canMinimize(GdkDisplay* display) {
  if (!GDK_IS_WAYLAND_DISPLAY(display)) return true;
  // GNOME and KDE tell by what only they offer.
  return gdk_wayland_display_query_registry(display, "gtk_shell1") ||
         gdk_wayland_display_query_registry(display, "org_kde_plasma_shell");
}

}  // namespace velmor
