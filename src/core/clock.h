#pragma once

#include <chrono>

#include "core/spawn.h"
#include "core/task.h"

namespace velmor {

/// Time, so that tests can turn it. Ages and deadlines go by instants, which nobody can set and which go on
/// while the computer sleeps; dates are for people and records.
class Clock {
 public:
  using Duration = std::chrono::nanoseconds;
  using Instant = std::chrono::time_point<Clock, Duration>;
  using Date = std::chrono::system_clock::time_point;

  virtual ~Clock() = default;
  virtual Instant now() const = 0;
  virtual Date date() const = 0;
  /// Ends early with `Cancelled` when the waiting task is cancelled.
  virtual Task<> sleep(Duration duration) = 0;

  static Clock& system();
};

/// The limit set for an operation has passed.
class TimedOut : public std::exception {
 public:
  const char* what() const noexcept override { return "timed out"; }
};

/// Gives the task at most `limit`, then cancels it and throws `TimedOut` without waiting for its end.
template <class T>
Task<T> within(Clock& clock, Clock::Duration limit, Task<T> task) {
  const auto shared = std::make_shared<Task<T>>(std::move(task));
  const Completion<T> first;
  const Part<> work([shared, first]() -> Task<> { first.settle(co_await outcome(std::move(*shared), {})); });
  const Part<> alarm([&clock, limit, first]() -> Task<> {
    co_await clock.sleep(limit);
    first.fail(TimedOut());
  });
  co_return co_await first.wait();
}

}  // namespace velmor
