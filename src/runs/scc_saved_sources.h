#pragma once

#include <optional>
#include <string>
#include <utility>

#include "browser/scc_run_browser.h"
#include "runs/scc_run_worker.h"

namespace velmor {

/// Shows sources of saved findings on the research site again. While one is being opened no run starts, and
/// one that is asked for during a run opens after it. Main loop only.
class SCCSavedSources {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunActivity& activity;
    SCCRunWorker& worker;
    SCCCaptureStore& captures;
    SCCRunBrowser& browser;
    const MobileAccountCoordinator& accounts;
  };
  explicit SCCSavedSources(const Collaborators& with);

  /// The page's command, with its options and reply: whether the source is `opened`, and with `savePDF`
  /// whether its judgement is `saved` with the findings. Throws `DesktopFailure`, `OfflineError::notFound`,
  /// and as the browser and the captures do.
  Task<Json> openSource(Json options, OfflineAccount account);

 private:
  struct Wish {
    std::string runID, sourceID;
    bool savePDF = false;
  };
  struct Found {
    Json source, queries, constraints;
  };
  Task<Found> find(Wish wish, OfflineAccount account);
  Task<Json> show(Wish wish, Found found, std::string operation, OfflineAccount account);
  void finishSourceOperation(const std::string& operation, const OfflineAccount& account);

  Collaborators with_;
  std::optional<Wish> pending_;
  Observer passEnded_;
};

}  // namespace velmor
