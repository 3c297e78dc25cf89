/*
 * Carries out what the page asks of research runs. A command loads the account's records, changes
 * one in memory, has it persisted and then answers. Other work can go on during a `co_await`, so
 * code that needs a record after one looks it up anew. Executing a run is the worker's part: the
 * commands here only cancel its task or start the worker.
 */
#include "runs/scc_run_commands.h"

#include <algorithm>
#include <utility>

#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/end_of.h"
#include "core/offline_error.h"
#include "research/record_fields.h"
#include "research/research_request.h"

namespace velmor {
namespace {

using Status = SCCRunRecord::Status;

constexpr auto kCannotSearch = "Connect to the internet to search SCC Online.";
constexpr auto kCannotResume = "Connect to the internet to resume SCC Online.";
constexpr auto kNotRunning = "This search is no longer running. Check its progress before pausing.";
constexpr auto kNotQueued =
    "This SCC research is no longer queued. Review its current progress before stopping it.";
constexpr std::int64_t kMostListed = 100;

std::string runIDIn(const Json& options) { return DesktopPolicy::requiredString("runId", options, 36); }
std::string queryIDIn(const Json& options) { return DesktopPolicy::requiredString("queryId", options, 128); }

/// Whether both ask the same question in the same place. What it may cost can change.
bool isSameRequest(Json stored, Json request) {
  // Of the parent only the surface must agree, since the rest can be bound later. The case and
  // workspace count for "ask_v2" alone; for other surfaces they are taken out of both copies.
  const auto surface = optionalText(objectAt(stored, "parent"), "surface");
  if (surface != optionalText(objectAt(request, "parent"), "surface")) return false;
  for (Json* one : {&stored, &request}) {
    one->erase("parent");
    one->erase("quoted_credits");
    if (surface == "ask_v2") continue;
    one->erase("case_id");
    one->erase("workspace_id");
  }
  return stored == request;
}

/// The same for a number and for its digits: the page sends either.
std::string textOf(const Json& record, const std::string& key) {
  const auto value = record.find(key);
  if (value == record.end()) return "";
  return value->is_string() ? value->get<std::string>() : value->dump();
}

// Only keys that the filter has are compared, so an empty filter matches every run. A key missing
// from the summary equals an empty text, and the number 7 equals "7".
bool isIn(const Json& summary, const Json& conversation) {
  const Json& parent = objectAt(summary, "parent");
  return std::ranges::all_of(conversation.items(), [&](const auto& entry) {
    return textOf(parent, entry.key()) == textOf(conversation, entry.key());
  });
}

}  // namespace

// The submission id is also the id of the run, so a start sent twice makes one run: the second
// joins the first. With `resume` an unknown id is an error, never a new run.
Task<Json> SCCRunCommands::start(Json options, OfflineAccount account) {
  Json request = SCCRunPolicy::validatedRequest(options);
  const auto id = request.at("submission_id").get<std::string>();
  const bool resume = optionalFlag(options, "resume") == true;
  co_await with_.store.ensureLoaded(account);
  co_await with_.store.recover(id, account);

  if (with_.store.find(id) == nullptr) {
    if (resume) throw OfflineError::notFound();
    co_await create(std::move(request), account);
  } else {
    co_await joinRun(request, account);
    if (resume && with_.store.require(id).canResume()) {
      co_await resumeRun(std::move(request), account);
    } else if (const auto write = with_.store.lastWrite(id)) {
      // A repeated start must not be answered before the write of the run is done.
      co_await *write;
    }
  }
  co_return reply(id, account);
}

Task<> SCCRunCommands::create(Json request, OfflineAccount account) {
  // Asked before the record is put in the store, so that being offline leaves nothing behind.
  requireNetwork(kCannotSearch);
  const auto id = request.at("submission_id").get<std::string>();
  with_.store.put(id, SCCRunRecord::queued(request, account.ownerId, with_.clock.date()));
  const auto saving = with_.store.persist(id, account);
  // A failure is held here instead of thrown, so that the record can be taken out again first;
  // `value()` throws it at the end.
  const auto saved = co_await outcome(saving);
  co_await stopIfCancelled();
  with_.accounts.ensureCurrent(account);
  // A run that is already published stays, even though this write failed.
  if (!saved.succeeded() && !with_.store.publishedRuns().contains(id)) with_.store.forget(id);
  saved.value();
}

Task<> SCCRunCommands::joinRun(Json request, OfflineAccount account) {
  const auto id = request.at("submission_id").get<std::string>();
  const SCCRunRecord& record = with_.store.require(id);
  // The same id with another question is refused rather than answered with the wrong run.
  if (!isSameRequest(record.input(), request)) throw DesktopFailure::invalidInput();
  const Json& incoming = objectAt(request, "parent");
  if (incoming.is_null()) co_return;
  // When both together give the parent that the record already has, there is nothing to write.
  if (SCCRunPolicy::resumedContext(record.parent(), incoming) == record.parent()) co_return;
  co_await bind(id, incoming, account);
}

Task<> SCCRunCommands::resumeRun(Json request, OfflineAccount account) {
  const auto id = request.at("submission_id").get<std::string>();
  if (with_.activity.isExecuting(id)) {
    // A copy of the handle, because the activity may hold no execution, or another one, before the
    // wait is over.
    const auto ending = with_.activity.execution->task;
    // This entry is how a cancel reaches the wait below: it takes the entry out. Two resumes that
    // wait together share it, so the first to wake goes on and the other returns.
    with_.activity.resuming.insert(id);
    co_await ending;
    // A cancel that came later counts.
    if (with_.activity.resuming.erase(id) == 0) co_return;
  }
  with_.accounts.ensureCurrent(account);
  SCCRunRecord& record = with_.store.require(id);
  // The run may have changed during the wait. That is no error: the caller still answers with its
  // present state.
  if (!record.canResume()) co_return;
  requireNetwork(kCannotResume);

  // Kept whole, to be put back if the write fails.
  const SCCRunRecord before = record;
  record.resume(request);
  const auto saving = with_.store.persist(id, account);
  const auto saved = co_await outcome(saving);
  co_await stopIfCancelled();
  with_.accounts.ensureCurrent(account);
  // Only a run that is still queued is put back. A cancel during the write has set another status,
  // which the old record would undo.
  if (!saved.succeeded() && with_.store.require(id).status() == Status::queued) {
    with_.store.put(id, before);
    with_.store.forgetWrite(id);
  }
  saved.value();
}

Task<Json> SCCRunCommands::getRun(Json options, OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  const auto id = runIDIn(options);
  co_await with_.store.recover(id, account);
  co_return reply(id, account);
}

Task<Json> SCCRunCommands::bindParent(Json options, OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  const auto id = runIDIn(options);
  const Json& parent = objectAt(options, "parent");
  if (with_.store.find(id) == nullptr || parent.is_null()) throw DesktopFailure::invalidInput();
  co_await bind(id, parent, account);
  co_return reply(id, account);
}

Task<> SCCRunCommands::bind(std::string id, Json parent, OfflineAccount account) {
  with_.store.require(id).bind(parent);
  co_await with_.store.persist(id, account);
}

Task<Json> SCCRunCommands::listRuns(Json options, OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  co_await with_.store.recoverUnread(account);
  const Json& conversation = objectAt(options, "parent");
  if (!conversation.is_null()) {
    Json filter = {{"kind", "research"}, {"id", "filter"}};
    filter.update(conversation);
    // Called for its checks alone, as the result is dropped. The kind and id set above only fill
    // gaps: `update` lets those of the page win, and the matching below uses the page's own
    // filter.
    SCCRunPolicy::conversationContext(std::move(filter), SCCRunPolicy::ContextUse::filter);
  }

  std::vector<Json> summaries;
  for (const auto& id : with_.store.ids()) {
    auto summary = with_.store.runSummary(with_.store.require(id), account);
    if (conversation.is_null() || isIn(summary, conversation)) summaries.push_back(std::move(summary));
  }
  // Compares the dates as text, greatest first; a summary without one goes to the end. Sorting
  // must come before the cut below, which drops the end.
  std::ranges::sort(summaries, std::greater(),
                    [](const Json& summary) { return optionalText(summary, "createdAt").value_or(""); });
  // A limit of 0 gives 1, while 500 gives 100, as does none.
  const auto limit =
      std::clamp<std::int64_t>(optionalInteger(options, "limit").value_or(kMostListed), 1, kMostListed);
  if (std::ssize(summaries) > limit) summaries.resize(limit);
  co_return Json{{"runs", std::move(summaries)}};
}

Task<Json> SCCRunCommands::pauseRun(Json options, OfflineAccount account) {
  const auto id = runIDIn(options), queryID = queryIDIn(options);
  // Exactly the two ids read above; any further key is refused.
  if (options.size() != 2) throw DesktopFailure::invalidInput();
  co_await with_.store.ensureLoaded(account);

  SCCRunRecord* record = with_.store.find(id);
  if (record == nullptr || with_.activity.suspended || !with_.activity.isExecuting(id) ||
      !record->canPause(queryID)) {
    throw DesktopFailure::manual(kNotRunning);
  }
  // No `co_await` stands between the change of the record and the two cancels, so no other work on
  // the loop sees one without the others. The write comes after them.
  record->pauseByPerson();
  with_.activity.execution->task.cancel();
  with_.browser.cancel(false);
  co_await with_.store.persist(id, account);
  co_return Json::object();
}

Task<Json> SCCRunCommands::skipSearch(Json options, OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  const auto id = runIDIn(options), queryID = queryIDIn(options);
  auto reply = co_await with_.skips.skip(id, queryID, SCCRunSkips::Reason::user, account);
  // Started only after the skip is done, so that the worker finds the run as the skip left it.
  with_.worker.startWorker(account);
  co_return reply;
}

Task<Json> SCCRunCommands::cancel(Json options, OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  const auto id = runIDIn(options);
  SCCRunRecord& record = with_.store.require(id);
  const bool queuedOnly = optionalFlag(options, "queuedOnly") == true;
  if (queuedOnly) {
    const bool isQueued = record.status() == Status::queued;
    // Under `queuedOnly` a run that has begun is refused, not stopped. One withdrawn before is
    // accepted, so the page can repeat its request.
    if (with_.activity.isExecuting(id) || (!isQueued && !record.isWithdrawn())) {
      throw DesktopFailure::manual(kNotQueued);
    }
    if (record.isWithdrawn()) {
      // Nothing is left to change, but the record is written once more, in case the earlier write
      // failed.
      co_await with_.store.persist(id, account);
      co_return Json::object();
    }
  }
  if (record.status() == Status::completed) co_return Json::object();

  // Makes a resume that still waits for the old execution give up.
  with_.activity.resuming.erase(id);
  // Must be read before the next step, which ends the run. A run that had ended before is not
  // concluded a second time.
  const bool hadEnded = record.hasEnded();
  queuedOnly ? record.withdraw(with_.clock.date()) : record.cancel(with_.clock.date());
  if (with_.activity.isExecuting(id)) {
    with_.activity.execution->task.cancel();
    with_.browser.cancel(true);
  }
  const auto saving = with_.store.persist(id, account);
  // Begun before the write is awaited, so a failed write does not keep the run from being
  // concluded. The page waits for the write alone.
  if (!hadEnded) spawnLasting([=, this]() -> Task<> { co_await concludeCancelled(id, account); });
  co_await saving;
  co_return Json::object();
}

/// A cancelled execution concludes its run itself, unless that had begun before.
Task<> SCCRunCommands::concludeCancelled(std::string id, OfflineAccount account) {
  if (with_.activity.isExecuting(id)) {
    const auto ending = with_.activity.execution->task;
    co_await endOf(ending);
  }
  // The run may be gone or resumed after the wait. If no control message is owed any more, there
  // is nothing left to conclude.
  const SCCRunRecord* record = with_.store.find(id);
  if (record != nullptr && record->status() == Status::cancelled &&
      !record->owed(SCCRunRecord::Message::control).is_null()) {
    co_await with_.ending.conclude(id, account);
  }
  // Also when there was nothing to conclude, so that other runs get their turn.
  with_.worker.startWorker(account);
}

void SCCRunCommands::requireNetwork(const char* message) const {
  if (!with_.network.connected()) throw DesktopFailure::manual(message);
}

Json SCCRunCommands::reply(const std::string& id, const OfflineAccount& account) {
  return {{"run", with_.store.runSummary(with_.store.require(id), account)}};
}

}  // namespace velmor
