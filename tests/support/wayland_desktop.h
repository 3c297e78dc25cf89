#pragma once

#include <filesystem>

#include "places.h"
#include "platform/gio.h"
#include "support/bus.h"
#include "support/loop.h"
#include "support/temporary_folder.h"

namespace velmor::test {

/// What people's desktops have and the tests' own display lacks: a Wayland compositor that draws through
/// OpenGL, and gvfs on the session bus. Make it after the bus and before anything that shows itself. It lasts
/// as long as the process.
class WaylandDesktop {
 public:
  WaylandDesktop() {
    launch(VELMOR_SOURCE "/scripts/sway", folder_.path().c_str());
    launch("/usr/libexec/gvfsd", "--no-fuse");
    waitForName("org.gtk.vfs.Daemon");
    runUntil([&] { return std::filesystem::exists(folder_.path() / "wayland-1"); });
    g_setenv("XDG_RUNTIME_DIR", folder_.path().c_str(), TRUE);
    g_setenv("WAYLAND_DISPLAY", "wayland-1", TRUE);
    g_setenv("GDK_BACKEND", "wayland", TRUE);
    g_unsetenv("GSK_RENDERER");
  }

 private:
  static void launch(const char* program, const char* argument) {
    GlibCheck error;
    const auto process = Ref<GSubprocess>::adopt(
        g_subprocess_new(G_SUBPROCESS_FLAGS_STDERR_SILENCE, error, program, argument, nullptr));
    error.raise();
  }

  TemporaryFolder folder_;
};

}  // namespace velmor::test
