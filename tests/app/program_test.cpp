/*
 * Starts the built program as a process of its own and watches it from outside, by its name on the
 * bus, its exit code and its windows. `launch` starts it, `run` tells which connection holds the
 * name, and `quit` asks it to end through its actions. In some tests this process takes the name
 * itself, to play a program that already runs. Waiting for an exit is done on the main loop, so
 * that such a played program can answer meanwhile.
 */
#include <gio/gio.h>
#include <gtest/gtest.h>
#include <signal.h>

#include <atomic>
#include <fstream>
#include <regex>
#include <sstream>

#include "places.h"
#include "platform/gio.h"
#include "support/loop.h"
#include "support/temporary_folder.h"
#include "support/wayland_desktop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// The product as a person's desktop starts it, with a home folder and a session bus of its own.
class Program : public testing::Test {
 protected:
  Program() {
    // Bringing up the bus puts its address into the environment, so the connection below and
    // launched programs find this one. By default such a shared connection ends the process when
    // it closes, which stopping the bus would bring about; hence the switch after it.
    g_test_dbus_up(bus.get());
    desktop = Ref<GDBusConnection>::adopt(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr));
    g_dbus_connection_set_exit_on_close(desktop.get(), FALSE);
  }
  ~Program() override { g_test_dbus_stop(bus.get()); }

  Ref<GSubprocess> launch(const char* address = nullptr) const {
    const auto launcher = Ref<GSubprocessLauncher>::adopt(g_subprocess_launcher_new(G_SUBPROCESS_FLAGS_NONE));
    g_subprocess_launcher_setenv(launcher.get(), "XDG_DATA_HOME", home.path().c_str(), TRUE);
    g_subprocess_launcher_setenv(launcher.get(), "DISPLAY", display.c_str(), TRUE);
    g_subprocess_launcher_setenv(launcher.get(), "DESKTOP_STARTUP_ID", "from the desktop", TRUE);
    GlibCheck error;
    // The arguments end at the first null, so without an address the program gets none.
    auto program = Ref<GSubprocess>::adopt(
        g_subprocess_launcher_spawn(launcher.get(), error, installed.c_str(), address, nullptr));
    error.raise();
    return program;
  }

  // Gives null on failure, also when nobody holds the name, since no service is started for a
  // call. `run` relies on that.
  Owned<GVariant, g_variant_unref> call(const char* name, const char* path, const char* interface,
                                        const char* method, GVariant* arguments) const {
    return Owned<GVariant, g_variant_unref>(
        g_dbus_connection_call_sync(desktop.get(), name, path, interface, method, arguments, nullptr,
                                    G_DBUS_CALL_FLAGS_NO_AUTO_START, -1, nullptr, nullptr));
  }
  /// Which run answers to the program's name; empty for none.
  std::string run() const {
    const auto owner = call("org.freedesktop.DBus", "/", "org.freedesktop.DBus", "GetNameOwner",
                            g_variant_new("(s)", "law.velmor.desktop"));
    const char* name = "";
    // `&s` borrows the text from `owner`; the returned string copies it before `owner` is freed.
    if (owner) g_variant_get(owner.get(), "(&s)", &name);
    return name;
  }
  void tell(const char* interface, const char* arguments) const {
    call("law.velmor.desktop", "/law/velmor/desktop", interface, "Activate", g_variant_new_parsed(arguments));
  }
  void quit() const { tell("org.gtk.Actions", "('quit', @av [], @a{sv} {})"); }

  TemporaryFolder home;
  std::filesystem::path installed = VELMOR_BUILD "/velmor-law";
  const std::string display = g_getenv("DISPLAY");  // The bus takes it away from this process.
  Ref<GTestDBus> bus = Ref<GTestDBus>::adopt(g_test_dbus_new(G_TEST_DBUS_NONE));
  Ref<GDBusConnection> desktop;
};

// Gives -1 for a program that a signal has ended. A blocking wait would hang where a
// `GApplication` of this process has to answer the program before it can end.
int exitCode(const Ref<GSubprocess>& program) {
  await([](Ref<GSubprocess> ending) -> Task<> {
    co_await gioCall<void>(
        [ending](auto* cancellable, auto ready, auto data) {
          g_subprocess_wait_async(ending.get(), cancellable, ready, data);
        },
        [](GObject* source, GAsyncResult* result, GError** error) {
          g_subprocess_wait_finish(G_SUBPROCESS(source), result, error);
        });
  }(program));
  return g_subprocess_get_if_exited(program.get()) ? g_subprocess_get_exit_status(program.get()) : -1;
}

}  // namespace

TEST_F(Program, RunsOnceAndQuitsWhenAsked) {
  const auto first = launch();
  runUntil([&] { return !run().empty(); });
  EXPECT_EQ(exitCode(launch("velmorlaw://library")), 0);
  // A core dump would hold tokens and keys.
  std::stringstream limits;
  limits
      << std::ifstream(std::string("/proc/") + g_subprocess_get_identifier(first.get()) + "/limits").rdbuf();
  EXPECT_TRUE(std::regex_search(limits.str(), std::regex("Max core file size +1 +1 "))) << limits.str();
  // Its answer comes after it has heard of the second launch, which it would otherwise take for its next run.
  call("law.velmor.desktop", "/law/velmor/desktop", "org.gtk.Actions", "List", nullptr);
  // The program has to handle the signal itself: if the signal ended it, `exitCode` would give -1
  // and not 0.
  g_subprocess_send_signal(first.get(), SIGTERM);
  EXPECT_EQ(exitCode(first), 0);
}

TEST_F(Program, PassesOnTheDesktopsLeaveToComeForward) {
  const auto running =
      Ref<GApplication>::adopt(g_application_new("law.velmor.desktop", G_APPLICATION_HANDLES_COMMAND_LINE));
  static std::string leave;
  // A plain function pointer cannot capture, hence the static. It is set on the class, so it stays
  // for later applications of this process, too.
  G_APPLICATION_GET_CLASS(running.get())->before_emit = [](GApplication*, GVariant* desktop) {
    const char* token = "";
    g_variant_lookup(desktop, "desktop-startup-id", "&s", &token);
    leave = token;
  };
  // What this returns becomes the exit code of the launched program.
  connect<gint(GApplication*, GApplicationCommandLine*)>(running.get(), "command-line",
                                                         [](auto&&...) { return 0; });
  ASSERT_TRUE(g_application_register(running.get(), nullptr, nullptr));
  EXPECT_EQ(exitCode(launch()), 0);
  EXPECT_EQ(leave, "from the desktop");
}

TEST_F(Program, StartsWhenTheRunThatWasThereEndsWithoutAnAnswer) {
  const auto ending = g_bus_own_name_on_connection(
      desktop.get(), "law.velmor.desktop", G_BUS_NAME_OWNER_FLAGS_NONE, nullptr, nullptr, nullptr, nullptr);
  runUntil([&] { return !run().empty(); });
  static std::atomic<bool> isAsked;  // From the connection's own thread.
  g_dbus_connection_add_filter(
      desktop.get(),
      [](auto*, GDBusMessage* message, gboolean isIncoming, gpointer) {
        const bool isCall = g_dbus_message_get_message_type(message) == G_DBUS_MESSAGE_TYPE_METHOD_CALL;
        if (isIncoming && isCall) isAsked = true;
        return message;
      },
      nullptr, nullptr);
  const auto program = launch("velmorlaw://library");
  runUntil([] { return isAsked.load(); });
  // The launch has called the holder of the name by now, so it has met a run that vanishes here.
  g_bus_unown_name(ending);
  // The name may have no owner for a moment, or still this process; neither is the launched
  // program.
  runUntil(
      [&] { return run().starts_with(":") && run() != g_dbus_connection_get_unique_name(desktop.get()); });
  quit();
  EXPECT_EQ(exitCode(program), 0);
}

TEST_F(Program, GivesALinkToAnEarlierVersionThatStillRuns) {
  // This played run takes addresses through `open` and no command lines. The launch has to settle
  // for that and still end with 0.
  const auto running =
      Ref<GApplication>::adopt(g_application_new("law.velmor.desktop", G_APPLICATION_HANDLES_OPEN));
  static std::string opened;
  connect<void(GApplication*, GFile**, gint, const char*)>(
      running.get(), "open",
      [](auto*, GFile** files, auto&&...) { opened = GText(g_file_get_uri(files[0])).get(); });
  ASSERT_TRUE(g_application_register(running.get(), nullptr, nullptr));
  EXPECT_EQ(exitCode(launch("velmorlaw://library")), 0);
  runUntil([] { return !opened.empty(); });
  EXPECT_TRUE(opened.starts_with("velmorlaw://library"));
}

TEST_F(Program, IsNotStartedByABrowserThatHasSignedSomebodyOut) {
  // Without a run to sign out, this launch ends by itself; had it stayed as a running program, the
  // wait would not end without `quit`.
  EXPECT_EQ(exitCode(launch("velmorlaw://signout")), 0);
  const auto program = launch();
  runUntil([&] { return !run().empty(); });
  quit();
  // A link for signing out that arrives while the program quits must not start it anew, as
  // `Activate` does in the next test.
  call("law.velmor.desktop", "/law/velmor/desktop", "org.freedesktop.Application", "Open",
       g_variant_new_parsed("(['velmorlaw://signout'], @a{sv} {})"));
  EXPECT_EQ(exitCode(program), 0);
}

TEST_F(Program, StartsAnewForALaunchThatComesWhileItQuits) {
  const auto program = launch();
  runUntil([&] { return !run().empty(); });
  const auto first = run();
  quit();
  // The exit code awaited below is that of the one process launched here, so both runs belong to
  // it. The new run has another unique name on the bus, which tells them apart.
  tell("org.freedesktop.Application", "(@a{sv} {},)");
  runUntil([&] {
    const auto now = run();
    return !now.empty() && now != first;
  });
  quit();
  EXPECT_EQ(exitCode(program), 0);
}

TEST_F(Program, StartsAnewAsWhatAnUpdateHasPutInItsPlace) {
  const TemporaryFolder place;
  installed = place.path() / "velmor-law";
  std::filesystem::copy_file(VELMOR_BUILD "/velmor-law", installed);
  std::filesystem::create_directory_symlink(VELMOR_BUILD "/resources", place.path() / "resources");
  const auto program = launch();
  runUntil([&] { return !run().empty(); });
  // The script does nothing but end with 7, so that code shows that the process went on as the
  // file now at its path.
  const auto update = place.write("update", "#!/bin/sh\nexit 7\n");
  std::filesystem::permissions(update, std::filesystem::perms::owner_all);
  // Renaming swaps the file in one step, whereas Linux refuses writing to an executable while it
  // runs.
  std::filesystem::rename(update, installed);
  quit();
  tell("org.freedesktop.Application", "(@a{sv} {},)");
  EXPECT_EQ(exitCode(program), 7);
}

TEST_F(Program, TellsWhoCannotSeeItThatItRunsAtAnotherScreen) {
  const auto program = launch();
  runUntil([&] { return !run().empty(); });
  const auto first = run();
  const WaylandDesktop remote;
  const auto second = launch();
  runUntil([&] { return remote.windowsNamed("law.velmor.desktop") == 1; });
  EXPECT_EQ(run(), first);
  quit();
  // The first run has ended before the key is pressed, so the next holder of the name is the
  // second.
  EXPECT_EQ(exitCode(program), 0);
  remote.type("\n");  // "Retry"
  runUntil([&] { return !run().empty(); });
  quit();
  EXPECT_EQ(exitCode(second), 0);
}
