/*
 * Runs a test program as a child with its standard output in a pipe, waits for words in what it
 * prints, and ends it with SIGKILL, which leaves it no chance to tidy up. What was read gathers in
 * `told_`.
 */
#pragma once

#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <sstream>
#include <stdexcept>
#include <string>
#include <utility>

#include "places.h"

namespace velmor::test {

/// A program that works on a vault, and what it tells.
class Victim {
 public:
  Victim(const std::string& program, const std::filesystem::path& folder, int seed) {
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("no pipe");
    process_ = fork();
    if (process_ == 0) {
      dup2(ends[1], STDOUT_FILENO);
      const auto path = VELMOR_BUILD "/tests/" + program;
      execl(path.c_str(), program.c_str(), folder.c_str(), std::to_string(seed).c_str(), nullptr);
      _exit(127);
    }
    // While this process held a writing end, reading would never meet the end of the output.
    close(ends[1]);
    output_ = ends[0];
  }
  ~Victim() {
    kill();
    close(output_);
  }
  Victim(const Victim&) = delete;

  void waitFor(const std::string& text) {
    while (told_.find(text) == told_.npos) {
      // The 20 seconds count anew for each piece of output, not for the whole wait.
      pollfd ready{output_, POLLIN, 0};
      if (poll(&ready, 1, 20'000) <= 0 || !readSome()) throw std::runtime_error("the victim fell silent");
    }
  }
  void kill() {
    if (process_ <= 0) return;
    ::kill(process_, SIGKILL);
    // The id becomes 0, so a second call, as from the destructor, returns at once.
    waitpid(std::exchange(process_, 0), nullptr, 0);
    // What the child wrote before its death still lies in the pipe.
    while (readSome()) {
    }
  }
  std::istringstream told() const { return std::istringstream(told_); }

 private:
  bool readSome() {
    char bytes[4096];
    const auto count = read(output_, bytes, sizeof bytes);
    if (count > 0) told_.append(bytes, static_cast<std::size_t>(count));
    return count > 0;
  }

  pid_t process_ = 0;
  int output_ = -1;
  std::string told_;
};

}  // namespace velmor::test
