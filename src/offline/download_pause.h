#pragma once

#include <chrono>
#include <optional>

#include "core/growing_pause.h"

namespace velmor {

/// What the end of one download says of the next.
enum class DownloadEnd {
  complete,
  unanswered,  // interrupted by the network
  refused,     // interrupted by a server that may serve it later
  other,
};

/// The time between attempts at what was interrupted.
class DownloadPause {
 public:
  /// None after an end that is no interruption.
  std::optional<Clock::Duration> after(DownloadEnd end) {
    if (end != DownloadEnd::unanswered && end != DownloadEnd::refused) return std::nullopt;
    pause_.limit(end == DownloadEnd::refused ? kLongestRefused : kLongestUnanswered);
    return pause_.next();
  }
  void reset() { pause_.reset(); }

 private:
  /// Short, because nothing tells when a public network lets somebody through.
  static constexpr std::chrono::seconds kLongestUnanswered{30};
  /// Some refusals last: a link that is renewed may lead to a file that is gone.
  static constexpr std::chrono::minutes kLongestRefused{10};

  GrowingPause pause_{std::chrono::seconds(2), kLongestUnanswered};
};

}  // namespace velmor
