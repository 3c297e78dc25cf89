#include "offline/download_jobs.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

#include "core/end_of.h"
#include "vault/references.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;
using State = OfflineJob::State;

constexpr auto kBetweenLooks = 100ms;
/// Nothing tells when the vault's folder is back.
constexpr auto kUntilBack = 15s;

/// The ids of those that fit, the oldest first.
template <class Fits>
std::vector<std::string> oldest(const std::map<std::string, OfflineJob>& jobs, Fits fits) {
  std::vector<std::pair<Clock::Date, std::string>> found;
  for (const auto& [id, job] : jobs) {
    if (fits(job)) found.emplace_back(job.updatedAt, id);
  }
  std::ranges::sort(found);
  const auto ids = found | std::views::values;
  return {ids.begin(), ids.end()};
}

}  // namespace

DownloadJobs::DownloadJobs(const Collaborators& with)
    : with_(with), run_(with.vault, with.accounts, with.http, with.network) {}

Task<std::vector<OfflineJob>> DownloadJobs::save(std::vector<OfflineVault::DownloadRequest> requests,
                                                 OfflineAccount account, AskedBy who) {
  const auto jobs = co_await with_.vault.run(
      [&](OfflineVault& vault) { return vault.enqueueJobs(requests, account, who); });
  line_.endPause();
  co_await schedule();
  with_.accounts.ensureCurrent(account);
  co_return jobs;
}

Task<> DownloadJobs::schedule() {
  const auto account = with_.accounts.requireAccount();
  const auto findNext = [&, line = line_, running = running(), now = with_.clock.now(),
                         connected = with_.network.connected()](OfflineVault& vault) {
    // Without a network all would only fail; a waiting job resumes just as well as an interrupted one.
    auto found = connected ? line.next(vault.jobs(account), running, now) : DownloadLine::Next();
    for (const OfflineJob& job : found.jobs) {
      if (isActive(job)) continue;
      auto again = OfflineVault::JobUpdate::startOver();
      if (job.state == State::paused) again.error = job.error;  // There may still be no room.
      vault.updateJob(job.id, again, account);
    }
    if (!found.jobs.empty()) return found;
    attempt([&] { vault.saveKept(account); });
    // While its folder is away, the vault can count as empty.
    if (connected && !found.later && vault.jobs(account).empty() && vault.listsRead() > 1) {
      found.later = now + kUntilBack;
    }
    return found;
  };
  const auto found = co_await outcome(with_.vault.run(findNext));
  co_await stopIfCancelled();
  with_.accounts.ensureCurrent(account);
  const auto next =
      found.succeeded() ? found.value() : DownloadLine::Next{.later = with_.clock.now() + kUntilBack};
  for (const OfflineJob& job : next.jobs) {
    if (DownloadLine::hasRoomFor(job, running(), with_.clock.now())) start(job, account);
  }
  if (next.later) {
    waking_ = spawn([this, pause = *next.later - with_.clock.now()]() -> Task<> {
      co_await with_.clock.sleep(pause);
      co_await schedule();
    });
  }
}

DownloadLine::Running DownloadJobs::running() {
  // One that was cancelled before it began is still listed.
  std::erase_if(running_, [](const auto& entry) { return entry.second.task.ended(); });
  DownloadLine::Running running;
  for (const auto& [id, download] : running_) running.emplace(id, download.run);
  return running;
}

void DownloadJobs::start(const OfflineJob& job, const OfflineAccount& account) {
  if (running().contains(job.id)) return;
  line_.started(job, with_.clock.now());
  const auto heard = [this, id = job.id] {
    const auto download = running_.find(id);
    if (download != running_.end()) download->second.run.heard = with_.clock.now();
  };
  const auto task = spawn([this, job, account, heard]() -> Task<> {
    const auto end = co_await outcome(run_.run(job, account, heard));
    running_.erase(job.id);
    co_await stopIfCancelled();
    if (end.succeeded()) line_.ended(job.id, end.value(), with_.clock.now());
    co_await schedule();
  });
  running_.emplace(job.id, Download{account, {job.resource.storageKey(), with_.clock.now()}, task});
}

Task<OfflineJob> DownloadJobs::retry(std::string jobId, OfflineAccount account) {
  const auto earlier = running_.find(jobId);
  std::optional<Running<>> ending;
  if (earlier != running_.end() && earlier->second.task.cancelled()) ending = earlier->second.task;
  const bool runs = earlier != running_.end() && !ending;
  auto job = co_await with_.vault.run([&](OfflineVault& vault) {
    OfflineJob stored = vault.job(jobId, account);
    if (runs || stored.state == State::complete) return stored;
    return vault.retryJob(jobId, account);
  });
  if (ending) {
    co_await endOf(*ending);
    // The person may have cancelled it once more meanwhile.
    job = co_await with_.vault.run([&](OfflineVault& vault) { return vault.job(jobId, account); });
  }
  with_.accounts.ensureCurrent(account);
  if (!runs && isActive(job)) start(job, account);
  co_return job;
}

Task<OfflineJob> DownloadJobs::waitFor(std::string jobId, OfflineAccount account) {
  for (;;) {
    const auto job = co_await with_.vault.run([&](OfflineVault& vault) { return vault.job(jobId, account); });
    if (!isActive(job)) co_return job;
    co_await with_.clock.sleep(kBetweenLooks);
  }
}

Task<> DownloadJobs::cancel(std::string jobId, OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  stop({jobId});
  co_await with_.vault.run(
      [&](OfflineVault& vault) { vault.updateJob(jobId, {.state = State::cancelled}, account); });
}

void DownloadJobs::stop(const std::vector<std::string>& jobIds) {
  for (const auto& id : jobIds) {
    line_.forget(id);
    const auto found = running_.find(id);
    if (found == running_.end()) continue;
    found->second.task.cancel();
    spawn([this, task = found->second.task]() -> Task<> {
      co_await endOf(task);
      co_await schedule();
    });
  }
}

Task<> DownloadJobs::resume(OfflineAccount account) {
  co_await with_.vault.run([&](OfflineVault& vault) {
    const auto& jobs = vault.jobs(account);
    const auto captures = oldest(jobs, [](const OfflineJob& job) {
      return isCapture(job) && (job.state == State::interrupted || job.state == State::queued);
    });
    const auto downloads =
        oldest(jobs, [](const OfflineJob& job) { return !isCapture(job) && wasStopped(job); });
    vault.updateJobs(
        captures,
        {.state = State::failed, .error = "The local capture was interrupted. Run the capture again."},
        account);
    vault.updateJobs(downloads, OfflineVault::JobUpdate::startOver(), account);
  });
  line_.lookAgain(with_.clock.now());
  co_await schedule();
}

Task<> DownloadJobs::othersEnded() {
  std::vector<Running<>> others;
  for (const auto& [id, download] : running_) {
    if (attempt([&] { with_.accounts.ensureCurrent(download.account); })) continue;
    others.push_back(download.task);
  }
  for (const auto& task : others) co_await endOf(task);
  line_ = {};
}

}  // namespace velmor
