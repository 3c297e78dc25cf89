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
    // Without a graphics card, translating the shaders anew takes a third of a test's time.
    g_setenv("MESA_SHADER_CACHE_DIR", VELMOR_BUILD "/shaders", TRUE);
    launch(VELMOR_SOURCE "/scripts/sway", folder_.path().c_str());
    launch("/usr/libexec/gvfsd", "--no-fuse");
    waitForName("org.gtk.vfs.Daemon");
    runUntil([&] { return std::filesystem::exists(folder_.path() / "wayland-1"); });
    g_setenv("XDG_RUNTIME_DIR", folder_.path().c_str(), TRUE);
    g_setenv("WAYLAND_DISPLAY", "wayland-1", TRUE);
    g_setenv("GDK_BACKEND", "wayland", TRUE);
    g_unsetenv("GSK_RENDERER");
    // Without a keyboard no window is ever active. This one does nothing for an hour.
    keyboard_ = launch("wtype", "-s", "3600000");
  }
  ~WaylandDesktop() { g_subprocess_force_exit(keyboard_.get()); }

  /// How many windows carry the name, by which a desktop finds their icon.
  int windowsNamed(const std::string& name) const {
    return std::atoi(ask("-t get_tree | grep -c \"app_id.*" + name + "\"").c_str());
  }
  /// As a person, wherever the keyboard's focus is.
  void type(const std::string& text) const { launch("wtype", text.c_str()); }
  void showWorkspace(int number) const { ask("workspace " + std::to_string(number)); }
  /// From now on the program opens there, and otherwise on the one that is shown.
  void openOnWorkspace(int number) const { ask("assign [app_id=law] workspace " + std::to_string(number)); }

 private:
  std::string ask(const std::string& what) const {
    const auto command = "sh -c 'swaymsg -s " + (folder_.path() / "sway").string() + " " + what + "'";
    char* answer = nullptr;
    g_spawn_command_line_sync(command.c_str(), &answer, nullptr, nullptr, nullptr);
    const GText owned(answer);
    return answer ? answer : "";
  }
  template <class... Arguments>
  static Ref<GSubprocess> launch(const char* program, Arguments... arguments) {
    // Whoever reads what the test says would else wait for their end as well.
    constexpr auto kSilent =
        static_cast<GSubprocessFlags>(G_SUBPROCESS_FLAGS_STDOUT_SILENCE | G_SUBPROCESS_FLAGS_STDERR_SILENCE);
    GlibCheck error;
    auto process = Ref<GSubprocess>::adopt(g_subprocess_new(kSilent, error, program, arguments..., nullptr));
    error.raise();
    return process;
  }

  TemporaryFolder folder_;
  Ref<GSubprocess> keyboard_;
};

}  // namespace velmor::test
