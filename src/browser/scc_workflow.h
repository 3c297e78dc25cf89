#pragma once

#include "browser/scc_browser_state.h"
#include "browser/scc_pages.h"
#include "browser/scc_workflow_window.h"
#include "core/clock.h"

namespace velmor {

/// What every workflow on the research site works with.
struct SCCWorkflow {
  SCCBrowserState& state;
  SCCPages& pages;
  SCCWorkflowWindow& window;
  Clock& clock;
};

}  // namespace velmor
