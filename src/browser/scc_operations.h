#pragma once

#include <string>

#include "browser/scc_browser_state.h"
#include "browser/scc_workflow_window.h"
#include "core/spawn.h"

namespace velmor {

/// What a person starts in the research browser, one thing at a time, and the end of whatever holds it.
class SCCOperations {
 public:
  SCCOperations(SCCBrowserState& state, SCCWorkflowWindow& window) : state_(state), window_(window) {}

  /// Its failure becomes the status, unless it was cancelled. Does nothing while another one runs.
  void start(AsyncFunction<void()> work);

  /// Ends operation, run and download; their steps fail. The tabs stop and, with `reload`, load anew.
  void cancel(bool reload);

 private:
  SCCBrowserState& state_;
  SCCWorkflowWindow& window_;
  Held<> operation_;
};

/// Lets a person's operation drive the pages as long as this lives. Throws `NativeAuthFailure::busy` while
/// somebody else does.
class SCCManualRun {
 public:
  SCCManualRun(SCCBrowserState& state, const OfflineAccount& account);
  ~SCCManualRun();
  SCCManualRun(const SCCManualRun&) = delete;

  const SCCRun& run() const { return run_; }

 private:
  SCCBrowserState& state_;
  const SCCRun run_;
};

}  // namespace velmor
