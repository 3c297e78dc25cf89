#pragma once

#include <optional>
#include <utility>

#include "core/spawn.h"
#include "core/task.h"

namespace velmor {

/// One task at a time for all who want its result. Main loop only.
template <class T = void>
class SingleFlight {
 public:
  /// Waits for the running task or else starts one. Cancelling a caller leaves the task to the others.
  template <class Start>
  Task<T> join(Start start) {
    if (!running_ || running_->ended()) running_ = spawnShared(std::move(start));
    const auto shared = *running_;
    co_return co_await shared;
  }

  /// The next caller starts anew.
  void cancel() {
    if (running_) running_->cancel();
    running_.reset();
  }

 private:
  std::optional<Running<T>> running_;
};

}  // namespace velmor
