#include "desktop/closed_windows.h"

#include <epoxy/egl.h>
#include <gtest/gtest.h>

#include "support/picture.h"
#include "support/wayland_desktop.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;

namespace {

PFNEGLDESTROYSURFACEPROC destroySurface;
EGLBoolean isDestroyed = EGL_FALSE;

}  // namespace

TEST(ClosedWindows, GiveBackWhatTheyWereDrawnWith) {
  const WaylandDesktop desktop;
  gtk_init();
  epoxy_eglDestroySurface(EGL_NO_DISPLAY, EGL_NO_SURFACE);
  destroySurface = epoxy_eglDestroySurface;
  epoxy_eglDestroySurface = [](EGLDisplay display, EGLSurface surface) {
    return isDestroyed = destroySurface(display, surface);
  };
  freeClosedWindows();
  ParentWindow window;
  drawn(GTK_WIDGET(window.window().get()));
  window.close();
  runUntil([] { return isDestroyed == EGL_TRUE; });
}
