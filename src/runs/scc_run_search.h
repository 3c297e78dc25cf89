#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "browser/scc_run_browser.h"
#include "research/vocabulary.h"
#include "runs/scc_run_messages.h"
#include "runs/scc_run_skips.h"

namespace velmor {

/// Carries out one planned search on the research site and keeps what it found in the record of its run. Main
/// loop only.
class SCCRunSearch {
 public:
  /// When so much time has passed since the last judgement came, without that for which the computer sleeps,
  /// a search is skipped: a site may be slow, but not stand still.
  static constexpr auto kLimit = kSccSearch.timeout;

  struct Collaborators {
    SCCRunStore& store;
    SCCRunActivity& activity;
    SCCRunSkips& skips;
    SCCRunMessages& messages;
    SCCRunBrowser& browser;
    const MobileAccountCoordinator& accounts;
    Clock& clock;
  };
  explicit SCCRunSearch(const Collaborators& with) : with_(with) {}

  /// The search whose turn it is, for a run that holds the research browser. Throws `Cancelled` when the
  /// search is to be skipped, and as the browser and the saves do. A search without matches is no failure.
  Task<> search(std::string runID, SCCHolder holder);

 private:
  struct Planned {
    std::string runID, queryID;
    std::size_t position;
    Json plan;
    SCCHolder holder;
  };
  Task<Json> results(Planned planned);
  Task<> applySourceProgress(Planned planned, Json snapshot);

  Collaborators with_;
  /// Of the search under way.
  Clock::Duration left_{};
  std::int64_t read_ = 0;
};

}  // namespace velmor
