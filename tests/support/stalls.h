#pragma once

#include <glib.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <utility>

namespace velmor::test {

/// Notes the longest time for which the main loop could not have drawn, apart from the time in which this
/// thread waited for a processor.
class Stalls {
 public:
  Stalls() : timer_(g_timeout_add_full(kRedraw, 1, &Stalls::tick, this, nullptr)) {}
  ~Stalls() { g_source_remove(timer_); }
  Stalls(const Stalls&) = delete;

  void start() { last_ = now(); }
  std::chrono::nanoseconds longest() const { return longest_; }

 private:
  static constexpr int kRedraw = G_PRIORITY_HIGH_IDLE + 20;  // As GTK has it.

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
