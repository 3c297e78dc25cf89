#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/clock.h"
#include "core/json.h"

namespace velmor {

/// A research run as the program keeps it: what the page asked for, the service's plan, what the searches
/// have found, and what the service is still owed. Its rules stand here, as functions of the record alone;
/// who saves and announces a change is `SCCRunStore`. Any thread.
///
/// `status` moves like this: queued, planning, running, and then completed, paused, needs_connection, failed
/// or cancelled. Every one of them but completed can lead back to queued.
struct SCCRunRecord {
  /// All but what the searches found, under the names that the page and the service know:
  /// `run` (what the page sees), `input` (the validated request), `plan`, `executingQueryId`, `skipRequest`,
  /// `manualPause`, `queuedRemoval`, `planningSent`, `planningTerminal`, and what the service is owed:
  /// `outbox`, `settlement`, `controlOutbox`. An absent value is an absent key.
  Json fields = Json::object();

  using Query = std::shared_ptr<const Json>;
  /// What each planned search that has ended, or was skipped, came to, in the order of the plan. Never
  /// changed and never copied: one alone can hold megabytes.
  std::vector<Query> runs;
  /// For `runs`. What it holds is released on a worker, because that takes a while too.
  static Query query(Json result);

  /// A run that waits for its turn. `input` is a validated request.
  static SCCRunRecord queued(const Json& input, const std::string& ownerId, Clock::Date now);
  /// None for anything but a run of this owner. One that was interrupted is queued again. Heavy: call it on a
  /// worker.
  static std::optional<SCCRunRecord> fromStored(Json stored, const std::string& ownerId);
  /// Heavy: call it on a worker.
  Json toStored() const;

  const Json& run() const;
  Json& run();
  std::string status() const;
  /// Whether a field is there and true.
  bool is(const char* flag) const;
  /// The planned searches; empty without a plan.
  const Json& queries() const;
  /// The search whose turn it is; none without a plan, and after the last one.
  std::optional<std::string> currentQueryID() const;
  bool canSkipSearch() const;
  /// Paused, but not by the person.
  bool isAutoPaused() const;
  /// Queued, planning or running.
  bool goesOn() const;
  /// A status after which a run has a time at which it finished.
  bool hasEnded() const;
  /// A report, a refund or a control message has still to reach the service.
  bool owesService() const;
  /// Whether something was found by a version that told judgements apart less well.
  bool hasLegacyIdentity() const;

  struct Error {
    std::string code, message;
  };
  struct Update {
    std::optional<std::string> status;
    std::optional<Error> error;  // Without one, an earlier error is removed.
    std::optional<std::string> stage;
  };
  void updateRun(const Update& update);
  /// Replaces the whole progress.
  void setProgress(const std::string& stage, std::size_t completedQueries, std::size_t totalQueries);

  /// For whatever stops a run but a pause by the person, which is an `updateRun` with `manualPause`. Changes
  /// status, error and stage, notes when the run finished, and leaves with it the control message that the
  /// service is owed from then on: so there is no moment at which the one is saved without the other. Nothing
  /// is owed when no plan was ever asked for, when the service has none, and when the run was refused for its
  /// price; a run that had ended before keeps what it owed.
  void stop(const std::string& status, const Error& error, std::optional<std::string> stage, Clock::Date now);
  /// A run that the service refused for its price or credits has failed and owes nothing; leaves every other
  /// one alone.
  void finalizeRejectedRun();
};

}  // namespace velmor
