#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "core/clock.h"
#include "core/spawn.h"

namespace velmor {

/// What the parts of this room know in common besides the records. Main loop only.
struct SCCRunActivity {
  struct Execution {
    std::string runID;
    /// Never fails. Whoever changes the run's status and wants its work to stop cancels it, in the same step.
    Running<> task;
  };
  /// The one run that is being executed. Only the worker sets it.
  std::optional<Execution> execution;
  bool isExecuting(const std::string& runID) const { return execution && execution->runID == runID; }

  /// At the research site. Stays true after an execution that came no further.
  bool signingIn = false;

  /// A login for the site was saved since runs went on last. The next time, those that wait for one do, too.
  bool hasNewLogin = false;

  /// Runs that the page resumed while their execution was still ending. Who cancels a run takes it out.
  std::set<std::string> resuming;

  /// Questions of which the service knows nothing right after it was asked to plan them, since the first of
  /// these attempts in a row. A sleep, or a lost network, begins that anew.
  std::map<std::string, Clock::Instant> unknownSince;

  /// No run starts: the computer sleeps, the network is gone, or the program quits.
  bool suspended = false;
  /// The opening of a saved source that has the research browser; no run starts meanwhile.
  std::optional<std::string> sourceOperation;
};

}  // namespace velmor
