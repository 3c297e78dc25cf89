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
    const auto now = next_.count() == 0 ? first_ : next_;
    next_ = std::min(2 * now, last_);
    return now;
  }

  /// After a success.
  void reset() { next_ = {}; }

 private:
  Clock::Duration first_;
  Clock::Duration last_;
  Clock::Duration next_{};
};

}  // namespace velmor
