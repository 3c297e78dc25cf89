#pragma once

#include <cstddef>
#include <exception>
#include <string>

#include "runs/scc_run_record.h"

namespace velmor {

/// What a failure makes of the run whose execution it ended. Any thread.
struct SCCRunFailure {
  /// As the run is when the failure is looked at.
  struct Situation {
    /// Cancelled or paused when somebody has stopped the run, which then explains any other failure.
    SCCRunRecord::Status status;
    bool signingIn = false;
    bool connected = true;
    /// Whether there is a search that the person could skip.
    bool hasSearch = true;
    /// How many searches were.
    std::size_t carriedOut = 0;
  };
  static SCCRunFailure of(const std::exception_ptr& failure, const Situation& situation);
  /// Whether it may pass with the network. None is no failure.
  static bool isLostNetwork(const std::exception_ptr& failure);

  SCCRunRecord::Error error;
  SCCRunRecord::Status status;
  /// There can be no plan for this run.
  bool endsPlanning = false;
};

}  // namespace velmor
