#pragma once

#include <glib.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

namespace velmor::bench {

inline double millisecondsOf(const std::function<void()>& run) {
  const auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

inline double median(std::vector<double> values) {
  std::ranges::nth_element(values, values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2));
  return values[values.size() / 2];
}

/// Measures both in turn, so that whatever else the machine does meets both, and prints how the medians
/// compare. Each gives its own milliseconds.
inline void compareTimes(const std::string& what, int rounds, const std::function<double()>& ours,
                         const std::function<double()>& floor, double goal) {
  std::vector<double> ourTimes, floorTimes;
  for (int i = 0; i < rounds; ++i) {
    ourTimes.push_back(ours());
    floorTimes.push_back(floor());
  }
  std::printf("%s: %.2f times the floor (goal %.1f): %.0f ms against %.0f ms\n", what.c_str(),
              median(ourTimes) / median(floorTimes), goal, median(ourTimes), median(floorTimes));
  std::fflush(stdout);
}

/// The same for work that is measured from its call to its return.
inline void compare(const std::string& what, int rounds, const std::function<void()>& ours,
                    const std::function<void()>& floor, double goal) {
  compareTimes(
      what, rounds, [&] { return millisecondsOf(ours); }, [&] { return millisecondsOf(floor); }, goal);
}

/// Notes the longest time for which the main loop did not turn.
class Stalls {
 public:
  Stalls() { timer_ = g_timeout_add(1, &Stalls::tick, this); }
  ~Stalls() { g_source_remove(timer_); }
  Stalls(const Stalls&) = delete;

  void start() { last_ = g_get_monotonic_time(); }
  double longestMilliseconds() const { return static_cast<double>(longest_) / 1000; }

 private:
  static gboolean tick(gpointer self) {
    auto* stalls = static_cast<Stalls*>(self);
    const gint64 now = g_get_monotonic_time();
    stalls->longest_ = std::max(stalls->longest_, now - stalls->last_);
    stalls->last_ = now;
    return G_SOURCE_CONTINUE;
  }

  guint timer_;
  gint64 last_ = g_get_monotonic_time();
  gint64 longest_ = 0;
};

}  // namespace velmor::bench
