#pragma once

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

}  // namespace velmor::bench
