#include "platform/program.h"

#include <gio/gio.h>
#include <gio/gunixinputstream.h>
#include <gio/gunixoutputstream.h>
#include <glib-unix.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <csignal>
#include <cstdint>

#include "core/worker.h"
#include "platform/gio.h"

namespace velmor {
namespace {

Ref<GSubprocess> start(const std::vector<std::string>& command) {
  std::vector<const char*> arguments;
  for (const auto& argument : command) arguments.push_back(argument.c_str());
  arguments.push_back(nullptr);
  // NOLINTNEXTLINE(clang-analyzer-optin.core.EnumCastOutOfRange): several flags are no single value of theirs
  constexpr auto kPipes = GSubprocessFlags(G_SUBPROCESS_FLAGS_STDIN_PIPE | G_SUBPROCESS_FLAGS_STDOUT_PIPE |
                                           G_SUBPROCESS_FLAGS_STDERR_PIPE);
  GlibCheck error;
  auto process = Ref<GSubprocess>::adopt(g_subprocess_newv(arguments.data(), kPipes, error));
  error.raise();
  return process;
}

/// Both directions at once: a program that waits to be read would never read on itself.
class Exchange {
 public:
  Exchange(GSubprocess* process, const Program& program)
      : stdin_(g_subprocess_get_stdin_pipe(process)), rest_(*program.input), longest_(program.longestOutput) {
    const auto reading = [](GInputStream* pipe) {
      return pollfd{g_unix_input_stream_get_fd(G_UNIX_INPUT_STREAM(pipe)), POLLIN, 0};
    };
    const int input = g_unix_output_stream_get_fd(G_UNIX_OUTPUT_STREAM(stdin_));
    g_unix_set_fd_nonblocking(input, TRUE, nullptr);
    ends_ = {reading(g_subprocess_get_stdout_pipe(process)), reading(g_subprocess_get_stderr_pipe(process)),
             pollfd{input, POLLOUT, 0}};
  }

  void run(ProgramResult& result) {
    while (ends_[0].fd >= 0 || ends_[1].fd >= 0) {
      ::poll(ends_.data(), ends_.size(), -1);
      if (ends_[0].revents != 0) read(ends_[0], result.output);
      if (ends_[1].revents != 0) read(ends_[1], result.errors);
      if (ends_[2].revents != 0) write();
    }
    g_output_stream_close(stdin_, nullptr, nullptr);
  }

 private:
  void read(pollfd& end, std::string& into) const {
    std::array<char, 65'536> piece;
    const auto size = ::read(end.fd, piece.data(), piece.size());
    if (size <= 0) {
      end.fd = -1;  // `poll` passes over it.
    } else {
      into.append(piece.data(), std::min(static_cast<std::size_t>(size), longest_ - into.size()));
    }
  }
  void write() {
    const auto size = ::write(ends_[2].fd, rest_.data(), rest_.size());
    if (size > 0) rest_ = rest_.subspan(static_cast<std::size_t>(size));
    if (size >= 0 && !rest_.empty()) return;
    ends_[2].fd = -1;
    g_output_stream_close(stdin_, nullptr, nullptr);
  }

  GOutputStream* stdin_;
  ByteView rest_;
  std::size_t longest_;
  std::array<pollfd, 3> ends_;
};

ProgramResult run(const Program& program, const std::stop_token& stop) {
  // One that ends before it has read everything must not take us along.
  std::signal(SIGPIPE, SIG_IGN);
  const auto process = start(program.command);
  const std::stop_callback kill(stop, [&] { g_subprocess_force_exit(process.get()); });
  ProgramResult result;
  Exchange(process.get(), program).run(result);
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
