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

  /// Ends operation and download, and takes the browser from its holder; their steps fail. The tabs stop and,
  /// with `reload`, load anew.
  void cancel(bool reload);

 private:
  SCCBrowserState& state_;
  SCCWorkflowWindow& window_;
  Held<> operation_;
};

/// Holds the browser for a person's operation as long as this lives. Throws `NativeAuthFailure::busy` while
/// somebody else does.
class SCCManualHold {
 public:
  SCCManualHold(SCCBrowserState& state, const OfflineAccount& account);
  ~SCCManualHold();
  SCCManualHold(const SCCManualHold&) = delete;

  const SCCHolder& holder() const { return holder_; }

 private:
  SCCBrowserState& state_;
  const SCCHolder holder_;
};

}  // namespace velmor
