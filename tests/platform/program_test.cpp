/*
 * Runs small shell commands through runProgram and checks what passes between them and the caller:
 * input, outputs, exit code, surroundings and time. Most of the checks go through run(), which
 * waits on the loop for the result. The commands report on their own confinement, so the expected
 * texts describe what a program can see from inside. Time limits are real, and so are the waits.
 */
#include "platform/program.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <iterator>
#include <sstream>

#include "platform/gio.h"
#include "support/files_with.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

// Feeds the command as many "x" as asked for and blocks until it has ended; a failure comes out as
// an exception.
ProgramResult run(std::vector<std::string> command, std::size_t inputBytes = 0, Clock::Duration limit = 10s) {
  return await(runProgram({.command = std::move(command),
                           .input = std::make_shared<const Bytes>(inputBytes, 'x'),
                           .timeLimit = limit}));
}

}  // namespace

TEST(RunningAProgram, GivesItTheInputAndTakesItsOutputs) {
  const auto result = run({"sh", "-c", "wc -c; echo odd >&2; exit 3"}, 20 << 20);
  EXPECT_EQ(result.output, "20971520\n");
  EXPECT_EQ(result.errors, "odd\n");
  EXPECT_EQ(result.exitCode, 3);
}

TEST(RunningAProgram, DropsWhatGoesBeyondTheLimit) {
  // It answers while it reads, and is never kept waiting.
  EXPECT_EQ(run({"cat"}, 20 << 20).output, std::string(1 << 20, 'x'));
}

TEST(RunningAProgram, OutlivesOneThatDoesNotReadOrCannotStart) {
  EXPECT_EQ(run({"sh", "-c", "exit 1"}, 20 << 20).exitCode, 1);
  // The shell kills itself, and the end by signal 9 is told as exit code 137.
  EXPECT_EQ(run({"sh", "-c", "kill -9 $$"}).exitCode, 128 + 9);
  EXPECT_THROW(run({"no-such-program"}), GlibError);
}

TEST(RunningAProgram, GivesItNothingElse) {
  // This variable and the descriptor below are planted in the parent, so that a leak of either
  // would show in the listings.
  g_setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/secret", TRUE);
  const int leftOpen = open("/dev/null", O_RDONLY);  // NOLINT(android-cloexec-open): that is the point
  const auto look = [](const std::string& command) { return run({"sh", "-c", command}).output; };
  EXPECT_EQ(look("ls /"), "dev\nlib\nlib64\nproc\nusr\n");
  EXPECT_EQ(look("ls /proc/self/fd"), "0\n1\n2\n3\n");  // The last is the list's own.
  EXPECT_EQ(look("tr '\\0' '\\n' < /proc/1/environ"), "PATH=/usr/bin\n");
  EXPECT_EQ(look("tail -n +3 /proc/net/dev | cut -d: -f1"), "    lo\n");
  // The shell counts in units of 1024 bytes, so this is 512 MiB.
  EXPECT_EQ(look("ulimit -v"), "524288\n");
  EXPECT_EQ(look("grep CapEff /proc/self/status"), "CapEff:\t0000000000000000\n");
  EXPECT_NE(look("cut -d' ' -f6 /proc/self/stat"), "0\n");  // A terminal belongs to the session outside.
  close(leftOpen);
}

TEST(RunningAProgram, WaitsForTheOneBeforeWithoutLosingItsOwnTime) {
  const auto begin = [] {
    return spawn([]() -> Task<std::string> {
      const auto input = std::make_shared<const Bytes>();
      // One after the other, the two take at least 4 s. The second would run out of its 3.9 s if
      // they were counted while it waits.
      const auto result = co_await runProgram(
          {.command = {"sh", "-c", "date +%s%N; sleep 2; date +%s%N"}, .input = input, .timeLimit = 3900ms});
      co_return result.output;
    });
  };
  const auto first = begin(), second = begin();
  const auto times = await(first) + await(second);
  // The four stamps have equally many digits, so their order as texts is their order in time. Runs
  // that overlap would mix them.
  std::istringstream in(times);
  const std::vector<std::string> inOrder(std::istream_iterator<std::string>(in), {});
  EXPECT_TRUE(std::ranges::is_sorted(inOrder)) << times;
}

TEST(RunningAProgram, EndsItWithItsTimeHoweverEarly) {
  // The process number makes the duration, such as 60.1234, recognisable among the command lines
  // in /proc.
  const auto sleeper = "60." + std::to_string(getpid());
  const auto runs = [&] {
    return std::ranges::any_of(std::filesystem::directory_iterator("/proc"), [&](const auto& process) {
      return contents(process.path() / "cmdline").find(sleeper) != std::string::npos;
    });
  };
  // Limits from 0 to 28 ms end the program at different points of its start, and the sleeper in
  // the background must go with its shell.
  for (int limit = 0; limit < 30; limit += 2) {
    EXPECT_THROW(run({"sh", "-c", "sleep " + sleeper + " & wait"}, 0, std::chrono::milliseconds(limit)),
                 TimedOut);
  }
  runUntil([&] { return !runs(); });
}
