#pragma once

#include <optional>
#include <string>
#include <vector>

#include "browser/scc_browser_state.h"
#include "core/desktop_failure.h"
#include "core/json.h"
#include "core/task.h"
#include "research/scc_judgment.h"

namespace velmor {

/// The site lacks nothing but a login that it accepts.
class SCCLoginNeeded : public DesktopFailure {
 public:
  SCCLoginNeeded()
      : DesktopFailure(manual("Sign in to SCC Online here, or save a login in Computer Use → Connections.")) {
  }
};

/// The site doesn't answer, or only with error pages.
class SCCSiteAway : public DesktopFailure {
 public:
  SCCSiteAway() : DesktopFailure(manual("SCC Online does not answer. Please try again later.")) {}
};

/// The research browser as the research runs use it, so that a test can play it. Every step of a holder fails
/// as `SCCPages` does once the browser isn't theirs any more.
class SCCRunBrowser {
 public:
  /// Gets what the page script tells of its progress; its failure ends the watching, not the work.
  using Progress = AsyncFunction<void(Json snapshot)>;

  virtual ~SCCRunBrowser() = default;

  /// Gives the browser to a run and signs in on the site. Throws `NativeAuthFailure::busy` while somebody
  /// else has the browser, `SCCSiteAway`, and `DesktopFailure::manual` when the site wants the person:
  /// `SCCLoginNeeded` if for a login alone. After a failure nobody holds it.
  virtual Task<> prepareRun(SCCHolder holder) = 0;
  /// Does nothing for anybody but the holder.
  virtual void releaseRun(const std::string& id) = 0;

  /// Leads to the results of a search and returns the site's word on them, of which runs read `noResults`.
  virtual Task<Json> searchOverview(Json request, SCCHolder holder) = 0;
  virtual Task<Json> readFacets(SCCHolder holder) = 0;
  /// Filters, sorts and reads the results that are shown.
  virtual Task<Json> extractResults(Json options, SCCHolder holder, Progress progress) = 0;

  /// Finds a source of saved findings again and shows it; with `verify` its judgement is fetched as well.
  virtual Task<std::optional<SCCJudgment>> openStoredSource(Json source, std::vector<Json> queries,
                                                            Json constraints, OfflineAccount account,
                                                            bool verify) = 0;

  /// With `activate` in front of the person, unless they have typed in another window since they asked for
  /// research. Throws `OfflineError::accountChanged`, and `NativeAuthFailure::busy` while the site is being
  /// disconnected.
  virtual void show(const OfflineAccount& account, bool activate) = 0;
  /// `summary` is that of the run to show, or null.
  virtual void updateRunStatus(const Json& summary, int queued, const OfflineAccount& account) = 0;

  /// Ends whatever holds the browser; its steps fail.
  virtual void cancel(bool reload) = 0;
  /// The same, and opens a fresh tab in place of all others. Throws `OfflineError::accountChanged`.
  virtual void restartForNextSearch(const OfflineAccount& account) = 0;

  /// Ends whatever holds the browser, and closes every window.
  virtual void reset() = 0;
  virtual void resetIfAccountChanged() = 0;
  /// The login was saved or removed: nothing goes on with the old one.
  virtual void connectionSettingsChanged() = 0;
};

}  // namespace velmor
