#pragma once

#include <sys/resource.h>
#include <unistd.h>

#include <sstream>
#include <stdexcept>
#include <string>

#include "support/files_with.h"

namespace velmor::test {

/// The web library's process that keeps what pages store, and saves files.
inline pid_t storingProcess() {
  std::istringstream children(contents("/proc/self/task/" + std::to_string(getpid()) + "/children"));
  pid_t child = 0;
  while (children >> child) {
    if (contents("/proc/" + std::to_string(child) + "/comm").starts_with("WebKitNetwork")) return child;
  }
  throw std::runtime_error("nobody keeps what pages store");
}

/// No file of the process can grow any more, as on a full disk.
inline void fillDisk(pid_t process, bool isFull) {
  rlimit limit{};
  prlimit(process, RLIMIT_FSIZE, nullptr, &limit);
  limit.rlim_cur = isFull ? 0 : limit.rlim_max;
  prlimit(process, RLIMIT_FSIZE, &limit, nullptr);
}

}  // namespace velmor::test
