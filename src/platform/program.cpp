#include "platform/program.h"

#include <fcntl.h>
#include <gio/gio.h>
#include <gio/gunixinputstream.h>
#include <glib-unix.h>
#include <poll.h>
#include <signal.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <optional>

#include "core/json.h"
#include "core/turns.h"
#include "core/worker.h"
#include "platform/gio.h"
#include "platform/open_file.h"

namespace velmor {
namespace {

/// Whoever takes a program over by what it reads finds nothing of the person's, nobody to talk to, and no way
/// to outlive us. The web view needs the same helper. A document of 128 MiB takes a fifth of the memory.
constexpr auto kConfinement =
    "/usr/bin/prlimit --as=536870912 "
    "/usr/bin/bwrap --ro-bind /usr /usr --symlink usr/lib /lib --symlink usr/lib64 /lib64 --proc /proc "
    "--dev /dev --unshare-all --cap-drop ALL --new-session --die-with-parent --json-status-fd 3 --";

Ref<GSubprocessLauncher> launcherFor(const Program& program) {
  // NOLINTNEXTLINE(clang-analyzer-optin.core.EnumCastOutOfRange): several flags are no single value of theirs
  constexpr auto kPipes = GSubprocessFlags(G_SUBPROCESS_FLAGS_STDOUT_PIPE | G_SUBPROCESS_FLAGS_STDERR_PIPE);
  auto launcher = Ref<GSubprocessLauncher>::adopt(g_subprocess_launcher_new(kPipes));
  // The helper has no other either: the program can read what that was given.
  char path[] = "PATH=/usr/bin";
  char* environment[] = {path, nullptr};
  g_subprocess_launcher_set_environ(launcher.get(), environment);
  const int input = memfd_create("input", MFD_CLOEXEC);
  g_subprocess_launcher_take_stdin_fd(launcher.get(), input);
  // Opened a second time, so that the program still begins to read at the start.
  OpenFile("/proc/self/fd/" + std::to_string(input), O_WRONLY).write(*program.input);
  return launcher;
}

class Confined {
 public:
  explicit Confined(const Program& program);

  GSubprocess* helper() const { return helper_.get(); }
  /// Waits for the helper's next report, which is a number under this name. None when it has given up.
  std::optional<int> reported(const char* name) const {
    const GText report(g_data_input_stream_read_line(reports_.get(), nullptr, nullptr, nullptr));
    return report ? std::optional(parseJson(report.get()).at(name).get<int>()) : std::nullopt;
  }

 private:
  Ref<GSubprocess> helper_;
  Ref<GDataInputStream> reports_;
};

Confined::Confined(const Program& program) {
  const Owned<char*, g_strfreev> confinement(g_strsplit(kConfinement, " ", 0));
  std::vector<const char*> arguments(confinement.get(), confinement.get() + g_strv_length(confinement.get()));
  for (const auto& argument : program.command) arguments.push_back(argument.c_str());
  arguments.push_back(nullptr);

  const auto launcher = launcherFor(program);
  GlibCheck error;
  int reports[2];
  g_unix_open_pipe(reports, FD_CLOEXEC, error);
  error.raise();
  g_subprocess_launcher_take_fd(launcher.get(), reports[1], 3);
  const auto source = Ref<GInputStream>::adopt(g_unix_input_stream_new(reports[0], TRUE));
  reports_ = Ref<GDataInputStream>::adopt(g_data_input_stream_new(source.get()));
  helper_ = Ref<GSubprocess>::adopt(g_subprocess_launcher_spawnv(launcher.get(), arguments.data(), error));
  error.raise();
}

/// Reads both outputs at once: a program that waits to be read on one would never end the other.
class Outputs {
 public:
  Outputs(GSubprocess* process, std::size_t longest)
      : longest_(longest),
        ends_{end(g_subprocess_get_stdout_pipe(process)), end(g_subprocess_get_stderr_pipe(process))} {}

  void read(ProgramResult& result) {
    while (ends_[0].fd >= 0 || ends_[1].fd >= 0) {
      ::poll(ends_.data(), ends_.size(), -1);
      if (ends_[0].revents != 0) read(ends_[0], result.output);
      if (ends_[1].revents != 0) read(ends_[1], result.errors);
    }
  }

 private:
  static pollfd end(GInputStream* pipe) {
    return {g_unix_input_stream_get_fd(G_UNIX_INPUT_STREAM(pipe)), POLLIN, 0};
  }
  void read(pollfd& end, std::string& into) const {
    std::array<char, 65'536> piece;
    const auto size = ::read(end.fd, piece.data(), piece.size());
    if (size <= 0) {
      end.fd = -1;  // `poll` passes over it.
    } else {
      into.append(piece.data(), std::min(static_cast<std::size_t>(size), longest_ - into.size()));
    }
  }

  std::size_t longest_;
  std::array<pollfd, 2> ends_;
};

ProgramResult run(const Program& program, const std::stop_token& stop) {
  const Confined confined(program);
  const auto process = confined.reported("child-pid");
  // Without its helper, a program that has only just begun would run on.
  const std::stop_callback end(stop, [&] {
    if (process) ::kill(*process, SIGKILL);
  });
  ProgramResult result;
  Outputs(confined.helper(), program.longestOutput).read(result);
  const auto exitCode = confined.reported("exit-code");
  if (!exitCode) {
    const Owned<GError, g_error_free> refusal(
        g_error_new_literal(G_SPAWN_ERROR, G_SPAWN_ERROR_FAILED, result.errors.c_str()));
    throw GlibError(refusal.get());
  }
  result.exitCode = *exitCode;
  return result;
}

}  // namespace

Task<ProgramResult> runProgram(Program program, Clock& clock) {
  static auto* const turns = new Turns;
  // Of its own, so that the program begins with its time.
  static auto* const thread = new WorkerPool(1);
  const auto turn = co_await turns->next();
  const auto limit = program.timeLimit;
  co_return co_await within(clock, limit,
                            thread->run([program = std::move(program)](const std::stop_token& stop) {
                              return run(program, stop);
                            }));
}

}  // namespace velmor
