#pragma once

#include <glib.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <utility>

namespace velmor::test {

/// Notes the longest time for which the main loop did not turn, apart from the time in which this thread
/// waited for a processor.
class Stalls {
 public:
  Stalls() : timer_(g_timeout_add(1, &Stalls::tick, this)) {}
  ~Stalls() { g_source_remove(timer_); }
  Stalls(const Stalls&) = delete;

  void start() { last_ = now(); }
  std::chrono::nanoseconds longest() const { return longest_; }

 private:
  static gboolean tick(gpointer self) {
    auto* stalls = static_cast<Stalls*>(self);
    const auto before = std::exchange(stalls->last_, now());
    stalls->longest_ = std::max(stalls->longest_, stalls->last_ - before);
    return G_SOURCE_CONTINUE;
  }
  static std::chrono::nanoseconds now() {
    std::int64_t worked = 0;
    std::int64_t waited = 0;
    std::ifstream("/proc/thread-self/schedstat") >> worked >> waited;
    return std::chrono::steady_clock::now().time_since_epoch() - std::chrono::nanoseconds(waited);
  }

  guint timer_;
  std::chrono::nanoseconds last_ = now();
  std::chrono::nanoseconds longest_{};
};

}  // namespace velmor::test
