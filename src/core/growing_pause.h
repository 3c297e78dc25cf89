#pragma once

#include <algorithm>

#include "core/clock.h"

namespace velmor {

/// The pauses between attempts at something that may be away for long: each is twice the one before, up to a
/// limit.
class GrowingPause {
 public:
  GrowingPause(Clock::Duration first, Clock::Duration last) : first_(first), last_(last) {}

  /// How long to wait now. The next one is longer.
  Clock::Duration next() {
    const auto now = std::clamp(next_, first_, last_);
    next_ = 2 * now;
    return now;
  }

  /// Another longest pause from now on, for a failure of another kind.
  void limit(Clock::Duration last) { last_ = last; }
  /// After a success.
  void reset() { next_ = {}; }

 private:
  Clock::Duration first_;
  Clock::Duration last_;
  Clock::Duration next_{};
};

}  // namespace velmor
