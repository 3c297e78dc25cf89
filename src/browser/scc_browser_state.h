#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "browser/scc_tabs.h"
#include "core/clock.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

class SCCPdfRequest;

/// What the parts of the research browser know in common. Main loop only.
struct SCCBrowserState {
  SCCTabs tabs;
  /// The research run, or the operation of a person, that may drive the pages now.
  std::optional<std::string> runID;
  /// Whether that is a run, whose windows must not come to the front.
  bool autonomousHost = false;
  /// What a person has started in the window, from the click to its end, also before it may drive the pages.
  std::optional<std::string> operationID;
  bool isBusy() const { return runID || operationID; }
  /// Meanwhile nobody may open the site.
  bool isDisconnecting = false;
  /// What the page script remarked since that work began.
  std::vector<std::string> workflowWarnings;
  /// What the site's pages told and asked in a row, and when the last of it was answered. They count
  /// together, because each window that a page opens would begin anew.
  int dialogsInARow = 0;
  Clock::Instant latestDialog;
  /// While somebody waits for the PDF of a judgement. Whoever waits takes it away at the end, if it is still
  /// his.
  std::shared_ptr<SCCPdfRequest> pdf;
  bool awaitsPDF() const { return pdf != nullptr; }
};

/// In whose name a step is taken: for an account, and under an id unless it only looks at a page.
struct SCCRun {
  OfflineAccount account;
  std::optional<std::string> id;
};

}  // namespace velmor
