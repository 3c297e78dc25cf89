#pragma once

#include "browser/scc_run_browser.h"
#include "platform/network_state.h"
#include "runs/scc_run_findings.h"
#include "runs/scc_run_messages.h"
#include "runs/scc_run_state.h"
#include "runs/scc_run_store.h"

namespace velmor {

/// At the end of a pass no run has the research browser: a source that the page asked for meanwhile can open.
struct SCCRunPassEnded {
  OfflineAccount account;
};

/// Saves what could not be saved, tells the service what it is owed, and executes the queued runs one after
/// another. Wakes by itself whenever `SCCRunChanged` tells of a change after which a run can start; so
/// starting, resuming, skipping and cancelling only have to `persist`. Main loop only.
class SCCRunWorker {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunState& state;
    SCCRunFindings& findings;
    SCCRunMessages& messages;
    SCCRunClient& client;
    SCCRunBrowser& browser;
    const MobileAccountCoordinator& accounts;
    const NetworkState& network;
    Clock& clock;
  };
  explicit SCCRunWorker(const Collaborators& with) : with_(with) {}

  /// Does nothing while a worker runs, while a source is being opened, suspended or offline.
  void startWorker(const OfflineAccount& account);

 private:
  Collaborators with_;
};

}  // namespace velmor
