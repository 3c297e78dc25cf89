#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/clock.h"
#include "offline/download_pause.h"
#include "vault/offline_index.h"

namespace velmor {

/// Decides which downloads start, and when, by what became of earlier ones.
///
/// Queued jobs stand in line. One that was interrupted, or for which there was no room, waits apart for a
/// time of its own, which grows with each refusal, and the line goes on. When nobody gets anything, all wait.
/// Whatever arrives ends that, and if it had waited apart, the others apart follow.
///
/// Two run at a time. One that has heard nothing for a while goes on, but others start beside it.
///
/// A plain value: the caller brings the jobs, the time and the answers.
class DownloadLine {
 public:
  struct Run {
    std::string resource;  // its storage key
    Clock::Instant heard;  // When it began, or last got something.
  };
  using Jobs = std::map<std::string, OfflineJob>;  // by id
  using Running = std::map<std::string, Run>;      // by job id

  struct Next {
    std::vector<OfflineJob> jobs;         // They start now.
    std::optional<Clock::Instant> later;  // When to ask again, unless a download ends before.
  };
  Next next(const Jobs& jobs, Running running, Clock::Instant now) const;
  /// Whether it may run beside these.
  static bool hasRoomFor(const OfflineJob& job, const Running& running, Clock::Instant now);

  /// The job as `next` gave it, or one that somebody has started out of turn: it counts as one of the line.
  void started(const OfflineJob& job, Clock::Instant now);
  void ended(const std::string& jobId, DownloadEnd end, Clock::Instant now);
  /// Nobody wants the job any more.
  void forget(const std::string& jobId) { refused_.erase(jobId); }

  /// Somebody has just asked, and hears at once how it stands.
  void endPause() { pausedUntil_ = {}; }
  /// Things may have changed: ends the pause, and one of those apart finds out for the others.
  void lookAgain(Clock::Instant now);

 private:
  struct Refused {
    int times = 0;
    DownloadPause pause;
    Clock::Instant since, until;
  };

  void arrived(const std::string& jobId);
  /// How many of those apart may start now.
  std::size_t triesLeft(std::size_t apart, const Running& running, Clock::Instant now) const;

  std::map<std::string, Refused> refused_;  // by job id
  Clock::Instant nextTry_;
  std::size_t followers_ = 0;                 // So many may try without regard to `nextTry_`.
  std::optional<Clock::Instant> looksAgain_;  // For one that was refused before.
  bool isLinesTurn_ = true;

  Clock::Instant pausedUntil_;
  DownloadPause pause_;
  int busyInARow_ = 0;
};

}  // namespace velmor
