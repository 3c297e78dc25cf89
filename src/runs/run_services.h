#pragma once

#include <utility>

#include "browser/scc_run_queue.h"
#include "research/scc_capture_store.h"
#include "runs/scc_run_commands.h"
#include "runs/scc_run_display.h"
#include "runs/scc_run_pruning.h"
#include "runs/scc_saved_sources.h"

namespace velmor {

/// What the room of research runs brings to the program, and what the research browser asks of it.
struct RunServices : SCCRunQueue {
  struct Collaborators {
    Isolated<OfflineVault>& vault;
    SCCCaptureStore& captures;
    SCCRunBrowser& browser;
    const MobileAccountCoordinator& accounts;
    const NativeAuthSessionFence& fence;
    const NetworkState& network;
    Clock& clock;
  };
  /// `client` asks the service; it outlives this.
  RunServices(const Collaborators& with, SCCRunClient& client);
  RunServices(const RunServices&) = delete;

  Task<> refreshBrowserStatus(OfflineAccount account) override;
  Task<> resumeWaitingRuns(OfflineAccount account) override;
  Task<> skipSearch(Json options, OfflineAccount account) override;

  SCCRunStore store;
  SCCRunActivity activity;
  SCCRunMessages messages;
  SCCRunFindings findings;
  SCCRunSkips skips;
  SCCRunEnding ending;
  SCCRunSearch searches;
  SCCRunExecution executions;
  SCCRunWorker worker;
  SCCRunSuspension suspension;
  SCCRunDisplay display;
  SCCRunPruning pruning;

  // What the page can ask for.
  SCCRunCommands commands;
  SCCSavedSources sources;
};

}  // namespace velmor
