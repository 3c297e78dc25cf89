#pragma once

#include <utility>

#include "core/spawn.h"

namespace velmor {

/// Waits until the task has ended, whatever it comes to, even if the waiter is cancelled.
template <class T>
Task<> endOf(Running<T> task) {
  const auto end = [](Running<T> running) -> Task<T> { co_return co_await running.toEnd(); };
  co_await outcome(end(std::move(task)));
}

}  // namespace velmor
