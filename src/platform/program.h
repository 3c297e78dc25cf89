#pragma once

#include <chrono>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/bytes.h"
#include "core/clock.h"
#include "core/task.h"

namespace velmor {

/// A program of the system that reads its standard input and answers on its outputs. The input is a file, so
/// that it can be read here and there: as `/dev/stdin` by programs that take a name.
struct Program {
  /// Its name, found as a shell finds it, and its arguments. No shell sees them.
  std::vector<std::string> command;
  std::shared_ptr<const Bytes> input;
  Clock::Duration timeLimit = std::chrono::seconds(10);
  /// For each output; what goes beyond is dropped.
  std::size_t longestOutput = 1 << 20;
};

struct ProgramResult {
  /// None when a signal ended it.
  std::optional<int> exitCode;
  std::string output;
  std::string errors;
};

/// Runs the program. Only memory holds the input, so that nothing of it reaches a disk. Cancelling the
/// task kills it. Throws `TimedOut`, and `GlibError` when it cannot be started.
Task<ProgramResult> runProgram(Program program, Clock& clock = Clock::system());

}  // namespace velmor
