#pragma once

#include <exception>
#include <string>

#include "runs/scc_run_record.h"

namespace velmor {

/// What a failure makes of the run whose execution it ended. Any thread.
struct SCCRunFailure {
  /// As the run is when the failure is looked at.
  struct Situation {
    /// "cancelled" or "paused" when somebody has stopped the run, which then explains any other failure.
    std::string status;
    bool signingIn = false;
    bool connected = true;
    /// Whether there is a search that the person could skip.
    bool hasSearch = true;
  };
  static SCCRunFailure of(const std::exception_ptr& failure, const Situation& situation);

  std::string code, message, status;
  /// There can be no plan for this run.
  bool endsPlanning = false;

  /// The site wants the person.
  bool wantsPerson() const { return status == "needs_connection"; }
  /// Stops the run accordingly.
  void applyTo(SCCRunRecord& record, Clock::Date now) const;
};

}  // namespace velmor
