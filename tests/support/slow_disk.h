#pragma once

#include <algorithm>
#include <chrono>
#include <thread>

#include "core/worker.h"

namespace velmor::test {

/// Holds up for so long whatever the program leaves to its workers, as a slow disk does.
inline void slowDown(std::chrono::seconds time) {
  const auto end = std::chrono::steady_clock::now() + time;
  for (auto threads = std::max(2U, std::thread::hardware_concurrency()); threads > 0; --threads) {
    WorkerPool::shared().add([end] { std::this_thread::sleep_until(end); });
  }
}

}  // namespace velmor::test
