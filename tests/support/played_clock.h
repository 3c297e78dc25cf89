#pragma once

#include <map>

#include "core/clock.h"
#include "support/loop.h"

namespace velmor::test {

/// A clock that stands still until the test turns it.
class PlayedClock : public Clock {
 public:
  Instant now() const override { return Instant(elapsed_); }
  Date date() const override { return start_ + std::chrono::duration_cast<Date::duration>(elapsed_); }

  Task<> sleep(Duration duration) override {
    const Completion<> over;
    sleepers_.emplace(elapsed_ + duration, over);
    co_await over.wait();
  }

  /// Sets the date as a person can, or a wrong time zone.
  void setWrong(Duration difference) { start_ += std::chrono::duration_cast<Date::duration>(difference); }

  /// Unlike a sleep of the computer, which is one turn.
  void turnAwake(Duration time) {
    constexpr std::chrono::seconds kStep{1};
    for (; time > time.zero(); time -= kStep) turn(kStep);
  }

  void turn(Duration duration) {
    runReady();  // On a busy machine a task may not have begun to sleep yet.
    elapsed_ += duration;
    while (!sleepers_.empty() && sleepers_.begin()->first <= elapsed_) {
      sleepers_.begin()->second.resolve();
      sleepers_.erase(sleepers_.begin());
    }
  }

 private:
  Date start_ = Date(std::chrono::sys_days(std::chrono::year(2026) / 1 / 2));
  Duration elapsed_{};
  std::multimap<Duration, Completion<>> sleepers_;
};

}  // namespace velmor::test
