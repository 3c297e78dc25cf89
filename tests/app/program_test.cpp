#include <gio/gio.h>
#include <gtest/gtest.h>
#include <signal.h>

#include "platform/gio.h"
#include "support/loop.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// A launch of the product, as a person's desktop would start it, with a home folder of its own.
Ref<GSubprocess> launch(const std::filesystem::path& home, const char* address = nullptr) {
  const auto launcher = Ref<GSubprocessLauncher>::adopt(g_subprocess_launcher_new(G_SUBPROCESS_FLAGS_NONE));
  g_subprocess_launcher_setenv(launcher.get(), "XDG_DATA_HOME", home.c_str(), TRUE);
  GlibCheck error;
  auto program = Ref<GSubprocess>::adopt(
      g_subprocess_launcher_spawn(launcher.get(), error, VELMOR_BUILD "/velmor-law", address, nullptr));
  error.raise();
  return program;
}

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

TEST(Program, RunsOnceAndQuitsWhenAsked) {
  const TemporaryFolder home;
  const auto first = launch(home.path());
  runUntil([&] { return std::filesystem::exists(home.path() / "velmor-law" / "instance.lock"); });
  EXPECT_EQ(exitCode(launch(home.path(), "velmorlaw://library")), 0);
  g_subprocess_send_signal(first.get(), SIGTERM);
  EXPECT_EQ(exitCode(first), 0);
}
