#pragma once

#include <exception>
#include <string>

#include "browser/scc_run_browser.h"
#include "platform/network_state.h"
#include "runs/scc_run_findings.h"
#include "runs/scc_run_messages.h"
#include "runs/scc_run_skips.h"

namespace velmor {

/// What follows when a run stops before its last search has ended. Nothing here fails. Main loop only.
class SCCRunEnding {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunSkips& skips;
    SCCRunFindings& findings;
    SCCRunMessages& messages;
    SCCRunBrowser& browser;
    const MobileAccountCoordinator& accounts;
    const NetworkState& network;
    Clock& clock;
  };
  explicit SCCRunEnding(const Collaborators& with) : with_(with) {}

  /// Decides what becomes of a run whose execution has failed or was cancelled, and concludes it. A skip that
  /// was asked for comes first. Call it in a lasting task: the execution's own may be cancelled.
  Task<> settleFailure(std::string id, std::exception_ptr failure, bool signingIn, OfflineAccount account);

  /// Saves a stopped run and what it has found so far, and tells the service.
  Task<> conclude(std::string id, OfflineAccount account);

 private:
  Collaborators with_;
};

}  // namespace velmor
