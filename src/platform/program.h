#pragma once

#include <chrono>
#include <cstddef>
#include <memory>
#include <string>
#include <vector>

#include "core/bytes.h"
#include "core/clock.h"
#include "core/task.h"

namespace velmor {

/// A program of the system that reads its standard input and answers on its outputs, and has nothing else: no
/// files but those under `/usr`, no network, no environment, half a gigabyte of memory. The input is a file,
/// so that it can be read here and there: as `/dev/stdin` by programs that take a name.
struct Program {
  /// Its name, found as a shell finds it, and its arguments. No shell sees them.
  std::vector<std::string> command;
  std::shared_ptr<const Bytes> input;
  /// From its start.
  Clock::Duration timeLimit = std::chrono::seconds(10);
  /// For each output; what goes beyond is dropped.
  std::size_t longestOutput = 1 << 20;
};

struct ProgramResult {
  /// 128 more than the signal, when one ended it.
  int exitCode = 0;
  std::string output;
  std::string errors;
};

/// Runs the program once those that were asked for before have ended. Only memory holds the input, so that
/// nothing of it reaches a disk. Cancelling the task kills it with all that it started. Throws `TimedOut`,
/// and `GlibError` when it cannot be started, also because the system lets nobody confine it.
Task<ProgramResult> runProgram(Program program, Clock& clock = Clock::system());

}  // namespace velmor
