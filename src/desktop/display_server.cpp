#include "desktop/display_server.h"

#include <gdk/wayland/gdkwayland.h>
#include <gdk/x11/gdkx.h>
#include <sys/socket.h>
#include <wayland-client-core.h>

namespace velmor {

pid_t displayServer() {
  GdkDisplay* display = gdk_display_get_default();
  int connection = -1;
  if (GDK_IS_WAYLAND_DISPLAY(display)) {
    connection = wl_display_get_fd(gdk_wayland_display_get_wl_display(display));
  } else if (GDK_IS_X11_DISPLAY(display)) {
    connection = ConnectionNumber(gdk_x11_display_get_xdisplay(display));
  }
  // Its name would not do: the same screen can be wayland-0 and :1.
  ucred server{};
  socklen_t size = sizeof server;
  ::getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &server, &size);
  return server.pid;
}

}  // namespace velmor
