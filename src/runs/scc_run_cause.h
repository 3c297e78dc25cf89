#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "runs/scc_run_record.h"

namespace velmor {

/// Why a run has stopped, and all that follows from it. A new reason is a row in the source file and nothing
/// else. Any thread.
struct SCCRunCause {
  enum class Then {
    waits,        // It goes on by itself.
    needsPerson,  // At the research site.
    canSkip,      // The search whose turn it is can be skipped, or tried again.
    canResume,
    beginsAnew,  // Resumed, it carries out all its searches again.
    isRefused,   // For its price: the service is owed nothing.
    hasNoPlan,   // And never will.
    isCancelled,
  };

  std::string_view name;
  Then then;
  /// What people read.
  std::string_view text;
  /// What the page and the record know it by. Causes that differ for people only share one.
  std::string_view code = name;
  /// What the service hears if the run has failed.
  std::string_view told = "automation_failed";
  /// What people also read once a search was carried out.
  const char* kept = "";

  /// Also by a code. For one that only the service knows, the name is empty.
  static const SCCRunCause& named(std::string_view name);

  SCCRunRecord::Status status() const;
  /// Holds even if the run was paused meanwhile.
  bool isFinal() const { return then != Then::waits && then != Then::canSkip && then != Then::canResume; }
  std::string textAfter(std::size_t carriedOut) const;
};

}  // namespace velmor
