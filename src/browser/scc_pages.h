#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "browser/scc_browser_state.h"
#include "core/clock.h"
#include "core/json.h"
#include "core/task.h"

namespace velmor {

/// The only way of the workflows to the pages of the research site. Every step fails with
/// `OfflineError::accountChanged` once the holder's account is no longer the current one, and with
/// `DesktopFailure::cancelled` once the browser is no longer theirs.
class SCCPages {
 public:
  SCCPages(SCCBrowserState& state, const MobileAccountCoordinator& accounts, Clock& clock)
      : state_(state), accounts_(accounts), clock_(clock) {}

  /// To be asked after every wait of a workflow's own.
  void ensureCurrent(const SCCHolder& holder) const;

  /// Gives a command to the shown page, for which a holder waits up to 45 seconds, and returns what the page
  /// script replies, an object. Its `warnings` are also collected. Throws `DesktopFailure`: `cancelled` as
  /// well when the page, or the tab that is shown, became another than the command may lead to; `timeout`;
  /// `unsupported` for another reply; `manual` with a text for the person in all other cases.
  Task<Json> send(std::string command, Json payload, SCCHolder holder);

  /// The same for a command that can lead from page to page: on each it is given again, with what was pressed
  /// until then. Throws `DesktopFailure::timeout` also when that never ends.
  Task<Json> sendAcross(std::string command, Json payload, SCCHolder holder);

  /// What the page script remarked since `forgetWarnings`, for the findings of a search.
  const std::vector<std::string>& warnings() const { return warnings_; }
  void forgetWarnings() { warnings_.clear(); }

  /// Opens the site's page of this path in the shown tab and returns when it is there. Throws
  /// `DesktopFailure`: `timeout` when no page comes, and after 45 seconds, also when the site leads
  /// elsewhere; `unsupported` without a tab.
  Task<> navigate(std::string path, SCCHolder holder);

  /// Whether the shown tab has arrived at the results of a search.
  bool isResultsPageReady() const;

  /// Waits for the site, at which it looks again and again. Throws `DesktopFailure::timeout`.
  Task<> until(std::function<bool()> holds, SCCHolder holder,
               Clock::Duration limit = std::chrono::seconds(45));

 private:
  struct Sent {
    SCCTabs::Tab tab;
    std::string url, command;
    int popupCount;
  };

  void ensureReplyPage(const Sent& sent) const;
  bool mayMoveTo(const Url& address, const std::string& command) const;
  bool mayOpen(const SCCTabs::Tab& popup, const std::string& command) const;

  std::vector<std::string> warnings_;
  SCCBrowserState& state_;
  const MobileAccountCoordinator& accounts_;
  Clock& clock_;
};

}  // namespace velmor
