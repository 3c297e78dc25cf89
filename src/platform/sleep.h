#pragma once

#include <memory>

#include "core/clock.h"

namespace velmor {

/// The computer is about to sleep. What must be finished before it does is spawned as lasting work.
struct SystemWillSleep {};
struct SystemDidWake {};

/// Announces sleeping and waking, and holds sleep back until lasting work has ended, for at most 3 seconds.
/// Where the system has no login service there is nothing to announce.
class SleepWatch {
 public:
  explicit SleepWatch(Clock& clock = Clock::system());
  ~SleepWatch();
  SleepWatch(const SleepWatch&) = delete;

 private:
  class Watch;
  std::shared_ptr<Watch> watch_;
};

}  // namespace velmor
