#pragma once

#include <chrono>
#include <optional>

#include "core/growing_pause.h"

namespace velmor {

/// What the end of one download says of the others.
enum class DownloadEnd {
  complete,
  unchanged,   // Nothing had to come: the service answered, and that is all.
  unanswered,  // Nobody gets anything: the service can't be reached.
  away,        // The same, because it serves nobody now.
  refused,     // This document may arrive later. It says nothing of others.
  busy,        // The same, from a storage host, a firewall or a disk that may serve nobody now.
  noRoom,      // There was none for this document. Smaller ones may fit.
  other,       // No later attempt would help.
};

/// The time between attempts at what was interrupted.
class DownloadPause {
 public:
  /// None after an end that is no interruption.
  std::optional<Clock::Duration> after(DownloadEnd end) {
    using enum DownloadEnd;
    if (end == complete || end == unchanged || end == other) return std::nullopt;
    pause_.limit(end == unanswered ? kLongestUnanswered : kLongestRefused);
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
