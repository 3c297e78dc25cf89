#include "offline/download_jobs.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <set>
#include <tuple>
#include <utility>

#include "core/end_of.h"
#include "vault/references.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;
using State = OfflineJob::State;

constexpr std::size_t kAtOnce = 2;
constexpr auto kBetweenLooks = 100ms;

/// Only running the capture again brings its content back.
bool isCapture(const OfflineJob& job) { return job.resource.kind == "automationCapture"; }

/// The jobs that start next, of different resources. What somebody waits for comes before subscriptions, and
/// then the oldest first.
std::vector<OfflineJob> nextOf(const std::map<std::string, OfflineJob>& jobs, std::set<std::string> taken) {
  std::vector<std::tuple<bool, Clock::Date, const OfflineJob*>> waiting;
  for (const auto& [id, job] : jobs) {
    if (job.state != State::queued || isCapture(job)) continue;
    waiting.emplace_back(isForSubscriptionsOnly(job), job.updatedAt, &job);
  }
  std::ranges::sort(waiting);
  std::vector<OfflineJob> next;
  for (const auto& [isUnhurried, date, job] : waiting) {
    if (next.size() == kAtOnce) break;
    if (taken.insert(job->resource.storageKey()).second) next.push_back(*job);
  }
  return next;
}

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
                                                 OfflineAccount account) {
  const auto jobs =
      co_await with_.vault.run([&](OfflineVault& vault) { return vault.enqueueJobs(requests, account); });
  // Somebody has just asked, and hears at once how it stands.
  pausedUntil_ = {};
  co_await schedule();
  with_.accounts.ensureCurrent(account);
  co_return jobs;
}

Task<> DownloadJobs::schedule() {
  // Without a network all would only fail; a waiting job resumes just as well as an interrupted one.
  if (isPaused() || running_.size() >= kAtOnce || !with_.network.connected()) co_return;
  const auto account = with_.accounts.requireAccount();
  std::set<std::string> taken;
  for (const auto& [id, download] : running_) taken.insert(download.resource);
  const auto next = co_await with_.vault.run(
      [&](OfflineVault& vault) { return nextOf(vault.jobs(account), std::move(taken)); });
  for (const OfflineJob& job : next) {
    if (hasRoomFor(job)) start(job, account);
  }
}

bool DownloadJobs::hasRoomFor(const OfflineJob& job) const {
  const auto resources = running_ | std::views::values | std::views::transform(&Download::resource);
  return running_.size() < kAtOnce &&
         std::ranges::find(resources, job.resource.storageKey()) == resources.end();
}

void DownloadJobs::start(const OfflineJob& job, const OfflineAccount& account) {
  if (running_.contains(job.id)) return;
  const auto task = spawn([this, job, account]() -> Task<> {
    const auto end = co_await outcome(run_.run(job, account));
    running_.erase(job.id);
    co_await stopIfCancelled();
    if (end.succeeded()) learnFrom(end.value());
    co_await schedule();
  });
  running_.emplace(job.id, Download{account, job.resource.storageKey(), task});
}

void DownloadJobs::learnFrom(DownloadEnd end) {
  if (end == DownloadEnd::complete) {
    pause_.reset();
    if (isPaused()) resuming_ = spawn([this]() -> Task<> { co_await resumeAfter(0s); });
  } else if (!isPaused()) {
    const auto pause = pause_.after(end);
    if (!pause) return;
    pausedUntil_ = with_.clock.now() + *pause;
    resuming_ = spawn([this, pause = *pause]() -> Task<> { co_await resumeAfter(pause); });
  }
}

Task<> DownloadJobs::resumeAfter(Clock::Duration pause) {
  co_await with_.clock.sleep(pause);
  co_await resume(with_.accounts.requireAccount());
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
  pausedUntil_ = {};
  co_await with_.vault.run([&](OfflineVault& vault) {
    const auto& jobs = vault.jobs(account);
    const auto captures = oldest(jobs, [](const OfflineJob& job) {
      return isCapture(job) && (job.state == State::interrupted || job.state == State::queued);
    });
    const auto downloads = oldest(
        jobs, [](const OfflineJob& job) { return !isCapture(job) && job.state == State::interrupted; });
    vault.updateJobs(
        captures,
        {.state = State::failed, .error = "The local capture was interrupted. Run the capture again."},
        account);
    vault.updateJobs(downloads, OfflineVault::JobUpdate::startOver(), account);
  });
  co_await schedule();
}

Task<> DownloadJobs::othersEnded() {
  std::vector<Running<>> others;
  for (const auto& [id, download] : running_) {
    if (attempt([&] { with_.accounts.ensureCurrent(download.account); })) continue;
    others.push_back(download.task);
  }
  for (const auto& task : others) co_await endOf(task);
}

}  // namespace velmor
