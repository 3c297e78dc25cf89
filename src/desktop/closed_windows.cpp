#include "desktop/closed_windows.h"

#include <epoxy/egl.h>
#include <gdk/wayland/gdkwayland.h>

#include <utility>

namespace velmor {
namespace {

GdkDisplay* display;
PFNEGLDESTROYSURFACEPROC destroySurface;

/// GTK names its own display where the graphics library expects one of its kind.
EGLBoolean destroyOnRightDisplay(EGLDisplay named, EGLSurface surface) {
  return destroySurface(named == display ? gdk_wayland_display_get_egl_display(display) : named, surface);
}

}  // namespace

void freeClosedWindows() {
  display = gdk_display_get_default();
  if (!GDK_IS_WAYLAND_DISPLAY(display) || !epoxy_has_egl()) return;
  epoxy_eglDestroySurface(EGL_NO_DISPLAY, EGL_NO_SURFACE);  // The first call looks the function up.
  destroySurface = std::exchange(epoxy_eglDestroySurface, &destroyOnRightDisplay);
}

}  // namespace velmor
