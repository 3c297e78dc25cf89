#include "platform/program.h"

#include <gtest/gtest.h>

#include <chrono>

#include "platform/gio.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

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
  EXPECT_EQ(run({"sh", "-c", "kill -9 $$"}).exitCode, std::nullopt);
  EXPECT_THROW(run({"no-such-program"}), GlibError);
}

TEST(RunningAProgram, EndsItWithItsTime) {
  const auto start = std::chrono::steady_clock::now();
  EXPECT_THROW(run({"sleep", "60"}, 0, 50ms), TimedOut);
  EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
}
