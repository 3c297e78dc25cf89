#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/json.h"

namespace velmor {

/// The message of a run that waits for nothing but a login.
inline constexpr std::string_view kSCCSignIn = "Sign in to SCC Online to continue this search.";

/// What the research browser's window tells of the research runs. As it stands, there are none.
struct SCCRunTexts {
  struct Skip {
    std::string runID, queryID;
  };

  /// Of the button that leads to them.
  std::string queue = "Computer Use";
  std::string title;
  std::string detail;
  /// It tells that the run has ended or waits for the person.
  bool isNews = false;
  /// How much is done, from 0 to 1, once that is known.
  std::optional<double> progress;
  /// The search under way, if the person may skip it.
  std::optional<Skip> skip;
  /// For the status line, where there is something to say.
  std::string remark;
};

/// `summary` is that of the run to show, or null; `queued` tells how many wait.
SCCRunTexts sccRunTexts(const Json& summary, int queued);

}  // namespace velmor
