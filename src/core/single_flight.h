#pragma once

#include <algorithm>
#include <map>
#include <optional>
#include <string>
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

/// The same for each of many things, by its name.
template <class T>
class SingleFlights {
 public:
  template <class Start>
  Task<T> join(std::string name, Start start) {
    std::erase_if(running_, [](const auto& entry) { return entry.second.ended(); });
    auto found = running_.find(name);
    if (found == running_.end()) found = running_.emplace(std::move(name), spawn(std::move(start))).first;
    const auto shared = found->second;
    co_return co_await shared;
  }
  bool areEnded() const {
    return std::ranges::all_of(running_, [](const auto& entry) { return entry.second.ended(); });
  }

 private:
  std::map<std::string, Running<T>> running_;
};

}  // namespace velmor
