#include "platform/program.h"

#include <fcntl.h>
#include <gio/gio.h>
#include <gio/gunixinputstream.h>
#include <poll.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <array>

#include "core/worker.h"
#include "platform/gio.h"
#include "platform/open_file.h"

namespace velmor {
namespace {

Ref<GSubprocess> start(const Program& program) {
  std::vector<const char*> arguments;
  for (const auto& argument : program.command) arguments.push_back(argument.c_str());
  arguments.push_back(nullptr);
  // NOLINTNEXTLINE(clang-analyzer-optin.core.EnumCastOutOfRange): several flags are no single value of theirs
  constexpr auto kPipes = GSubprocessFlags(G_SUBPROCESS_FLAGS_STDOUT_PIPE | G_SUBPROCESS_FLAGS_STDERR_PIPE);
  const auto launcher = Ref<GSubprocessLauncher>::adopt(g_subprocess_launcher_new(kPipes));
  const int input = memfd_create("input", MFD_CLOEXEC);
  g_subprocess_launcher_take_stdin_fd(launcher.get(), input);
  // Opened a second time, so that the program still begins to read at the start.
  OpenFile("/proc/self/fd/" + std::to_string(input), O_WRONLY).write(*program.input);

  GlibCheck error;
  auto process =
      Ref<GSubprocess>::adopt(g_subprocess_launcher_spawnv(launcher.get(), arguments.data(), error));
  error.raise();
  return process;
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
  const auto process = start(program);
  const std::stop_callback kill(stop, [&] { g_subprocess_force_exit(process.get()); });
  ProgramResult result;
  Outputs(process.get(), program.longestOutput).read(result);
  g_subprocess_wait(process.get(), nullptr, nullptr);
  if (g_subprocess_get_if_exited(process.get())) {
    result.exitCode = g_subprocess_get_exit_status(process.get());
  }
  return result;
}

}  // namespace

Task<ProgramResult> runProgram(Program program, Clock& clock) {
  const auto limit = program.timeLimit;
  co_return co_await within(
      clock, limit,
      onWorker([program = std::move(program)](const std::stop_token& stop) { return run(program, stop); }));
}

}  // namespace velmor
