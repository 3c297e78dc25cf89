#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/clock.h"
#include "core/json.h"

namespace velmor {

/// A research run as the program keeps it: what the page asked for, the service's plan, what each search came
/// to, and what the service is still owed. All that can happen to a run is a step here, which changes the
/// record alone and leaves it whole, so that no moment saves one half without the other. Who saves and
/// announces a change is `SCCRunStore`. Any thread.
class SCCRunRecord {
 public:
  enum class Status {
    queued,
    planning,
    running,
    completed,
    paused,
    needsConnection,  // The research site wants the person.
    failed,
    cancelled,
    partial,  // Only in older records.
    unknown,
  };
  /// Of a run's summary.
  static Status statusIn(const Json& summary);

  /// What a search came to. Never changed and never copied: one alone can hold megabytes.
  using Result = std::shared_ptr<const Json>;
  /// What it holds is released on a worker, because that takes a while too.
  static Result result(Json found);

  /// A run that waits for its turn. `input` is a validated request.
  static SCCRunRecord queued(const Json& input, const std::string& ownerId, Clock::Date now);
  /// None for anything but a run of this owner. One that was interrupted is queued again. Heavy: call it on a
  /// worker.
  static std::optional<SCCRunRecord> fromStored(Json stored, const std::string& ownerId);
  /// Heavy: call it on a worker.
  Json toStored() const;

  // What is known

  std::string id() const;
  Status status() const { return statusIn(run()); }
  /// The validated request.
  const Json& input() const;
  /// Null until the service has made one.
  const Json& plan() const;
  /// The planned searches; empty without a plan.
  const Json& queries() const;
  /// Of each planned search that has ended, or was skipped, in the order of the plan. Once the run is
  /// completed they tell only how the searches ended.
  const std::vector<Result>& results() const { return results_; }
  /// How many of them were not skipped.
  std::size_t carriedOut() const;
  /// How far the run has come, and once it has ended, how many were carried out.
  std::size_t completedQueries() const { return hasEnded() ? carriedOut() : results_.size(); }
  /// The search whose turn it is; none without a plan, and after the last one.
  std::optional<std::string> currentQueryID() const;
  /// A sentence for the person about that search, of which several can be in one run's findings.
  std::string ofCurrentSearch(const char* whatHappened) const;
  /// Where in a conversation the run belongs; null for nowhere.
  const Json& parent() const;
  /// What the service calls the run, once that is known.
  std::optional<std::string> serverID() const;
  std::string createdAt() const;
  std::string finishedAt() const;
  /// How far it has come, for the log: only words and numbers of ours.
  std::string stage() const;
  /// What the page sees of the run, but for its session.
  Json summary() const;
  /// What the findings repeat of it.
  Json heading() const;
  /// What asks the service for a plan. However often it is sent, the run costs once.
  Json planningBody() const;

  /// Queued, planning or running.
  bool goesOn() const;
  /// A status after which a run has a time at which it finished.
  bool hasEnded() const;
  /// Paused, but not by the person.
  bool isAutoPaused() const;
  bool isPausedByPerson() const;
  /// Cancelled before its turn came.
  bool isWithdrawn() const;
  bool hasFindings() const;
  bool isSearching(const std::string& queryID) const;
  bool hasSkipped(const std::string& queryID) const;
  bool canSkipSearch() const;
  /// Only the search that runs, and only in a conversation.
  bool canPause(const std::string& queryID) const;
  /// Whether the page may bring it back.
  bool canResume() const;

  // Its way to the findings

  /// The research site comes first, because a plan costs money.
  void beginPlanning();
  /// To be saved before the service is asked: from then on it may know this run.
  void askForPlan();
  /// `plan` may be null. Throws `DesktopFailure::invalidInput` for one that this program can't follow.
  void takePlan(const std::string& serverID, const Json& plan);
  /// Throws `DesktopFailure::invalidInput` as well when the plan and the results don't fit together.
  void beginSearching();
  void showStage(const std::string& stage);

  /// For the search whose turn it is.
  void beginSearch();
  /// Shows what the page script tells of its progress, and returns whether that is new.
  bool showSources(const Json& snapshot);
  void endSearch(Result result);

  struct Findings {
    std::size_t paragraphs, sources;
    /// Of all searches, those that were carried out.
    std::size_t completedQueries, totalQueries;
  };
  /// They are saved. With `completes` the run is completed; otherwise it keeps its status. Leaves the report
  /// that the service is owed, in place of a control message, unless the run goes on.
  void publish(const Findings& findings, bool completes, Clock::Date now);
  /// Forgets what the searches of a completed run found: its findings hold what mattered, and nothing brings
  /// it back. Returns whether there was anything.
  bool dropMatches();

  // What comes between

  enum class SkipReason { user, timeout };
  /// The wish to skip the search whose turn it is stands here until it is fulfilled or dropped.
  void askForSkip(SkipReason reason);
  /// The search that is to be skipped.
  std::optional<std::string> skipWish() const;
  void dropSkipWish();
  /// Skips the search and queues the run, or drops a wish for another search than the next and returns false.
  bool fulfilSkipWish();

  void pauseByPerson();
  void cancel(Clock::Date now);
  /// The same for a run that is still queued.
  void withdraw(Clock::Date now);

  struct Error {
    std::string code, message;
  };
  /// For whatever else stops a run. As with `cancel`, the service is owed a control message from then on, but
  /// not when no plan was ever asked for, when it has none, or when it refused the run for its price; a run
  /// that had ended before keeps what it owed.
  void stop(Status status, const Error& error, Clock::Date now);
  /// There can be no plan. `reply` is what the service says of that, or null when it has sent a plan that
  /// nobody can use, and takes the run for one that goes on.
  void endPlanning(const Json& reply);

  /// What had stopped the run is over.
  void requeue();
  /// The person wants it to go on. `request` may quote another price.
  void resume(const Json& request);
  /// Attaches it to a later turn of its conversation. Throws `DesktopFailure::invalidInput`.
  void bind(const Json& parent);

  // What the service is owed

  enum class Message {
    report,   // on the findings
    control,  // The run waits, or has ended without findings.
  };
  /// Null when there is none.
  const Json& owed(Message message) const;
  /// Drops a message that the service has taken, if it is still the one that was sent.
  bool settle(Message message, const Json& sent);
  /// The charge for a run without a plan has still to come back.
  bool awaitsRefund() const;
  void takeRefund();
  /// Any of these.
  bool owesService() const;

  /// To be called for every change that is saved.
  void revise(Clock::Date now);

 private:
  struct Update {
    std::optional<Status> status;
    std::optional<Error> error;  // Without one, an earlier error is removed.
    std::optional<std::string> stage;
  };
  void updateRun(const Update& update);
  /// The program was started again, or the account unlocked.
  void restart();
  /// Replaces the whole progress.
  void setProgress(const std::string& stage);
  void end(const Update& update, Clock::Date now);
  /// A run that the service refused for its price or credits has failed and owes nothing; leaves every other
  /// one alone.
  void finalizeRejectedRun();

  const Json& run() const;
  Json& run();
  bool is(const char* flag) const;
  std::string errorCode() const;

  /// The keys of what is stored; an absent value is an absent key. `run` holds what the page sees.
  static constexpr auto kRun = "run", kInput = "input", kPlan = "plan", kResults = "runs";
  static constexpr auto kExecuting = "executingQueryId", kSkip = "skipRequest";
  static constexpr auto kPausedByPerson = "manualPause", kWithdrawn = "queuedRemoval";
  static constexpr auto kPlanningSent = "planningSent", kPlanningEnded = "planningTerminal";
  static constexpr auto kReport = "outbox", kControl = "controlOutbox", kRefund = "settlement";
  static constexpr const char* keyOf(Message message) {
    return message == Message::report ? kReport : kControl;
  }

  /// All but the results, as it is stored. Keys that this version doesn't know stay.
  Json fields_ = Json::object();
  std::vector<Result> results_;
};

/// All but the last.
constexpr auto namesOf(SCCRunRecord::Status) {
  return std::to_array<std::string_view>({"queued", "planning", "running", "completed", "paused",
                                          "needs_connection", "failed", "cancelled", "partial"});
}

}  // namespace velmor
