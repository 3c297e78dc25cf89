#include "offline/download_line.h"

#include <algorithm>
#include <deque>
#include <ranges>
#include <tuple>

#include "vault/references.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;
using State = OfflineJob::State;

constexpr std::ptrdiff_t kAtOnce = 2;
constexpr auto kSilence = 5s;
/// Silent ones included. Those apart leave half of it to the line.
constexpr std::size_t kMost = 12;
/// Up to so many apart are tried whenever their time has come, more of them in turn.
constexpr std::size_t kFew = 2;
constexpr auto kBetweenTries = 15s;
/// Refusals that are no accident.
constexpr int kManyInARow = 10;

using Waiting = std::deque<const OfflineJob*>;

template <class Key, class Time>
Waiting inOrder(std::vector<std::tuple<Key, Time, const OfflineJob*>> waiting) {
  std::ranges::sort(waiting);
  const auto jobs = waiting | std::views::elements<2>;
  return {jobs.begin(), jobs.end()};
}

/// The first one that may run; it does from now on.
const OfflineJob* take(Waiting& waiting, DownloadLine::Running& running, Clock::Instant now) {
  while (!waiting.empty()) {
    const OfflineJob* job = waiting.front();
    waiting.pop_front();
    if (!DownloadLine::hasRoomFor(*job, running, now)) continue;
    running.emplace(job->id, DownloadLine::Run{job->resource.storageKey(), now});
    return job;
  }
  return nullptr;
}

}  // namespace

bool DownloadLine::hasRoomFor(const OfflineJob& job, const Running& running, Clock::Instant now) {
  const auto runs = running | std::views::values;
  const auto hears = [now](const Run& run) { return now - run.heard < kSilence; };
  return running.size() < kMost && std::ranges::count_if(runs, hears) < kAtOnce &&
         std::ranges::find(runs, job.resource.storageKey(), &Run::resource) == runs.end();
}

DownloadLine::Next DownloadLine::next(const Jobs& jobs, Running running, Clock::Instant now) const {
  if (now < pausedUntil_) return {.later = pausedUntil_};

  // What somebody waits for comes before subscriptions, and then the oldest first.
  std::vector<std::tuple<bool, Clock::Date, const OfflineJob*>> queued;
  std::vector<std::tuple<int, Clock::Instant, const OfflineJob*>> due;
  std::size_t apart = 0;
  auto soonest = Clock::Instant::max();
  for (const auto& [id, job] : jobs) {
    if (isCapture(job)) continue;
    if (job.state == State::queued) {
      queued.emplace_back(isForSubscriptionsOnly(job), job.updatedAt, &job);
    } else if (isApart(job)) {
      const auto known = refused_.find(id);
      const auto [times, pause, since, until] = known == refused_.end() ? Refused() : known->second;
      if (until <= now || (looksAgain_ && since <= *looksAgain_)) due.emplace_back(times, until, &job);
      soonest = std::min(soonest, until);
      ++apart;
    }
  }
  Waiting line = inOrder(std::move(queued)), tries = inOrder(std::move(due));
  tries.resize(std::min(tries.size(), triesLeft(apart, running, now)));

  // They take turns, so that neither holds up the other.
  Next next;
  for (bool isLinesTurn = isLinesTurn_;; isLinesTurn = !isLinesTurn) {
    const OfflineJob* job = take(isLinesTurn ? line : tries, running, now);
    if (!job) job = take(isLinesTurn ? tries : line, running, now);
    if (!job) break;
    next.jobs.push_back(*job);
  }
  const auto askAgain = [&](Clock::Instant at) {
    if (at > now) next.later = std::min(at, next.later.value_or(at));
  };
  if (apart > 0) askAgain(apart > kFew ? std::max(soonest, nextTry_) : soonest);
  for (const Run& run : running | std::views::values) askAgain(run.heard + kSilence);
  return next;
}

std::size_t DownloadLine::triesLeft(std::size_t apart, const Running& running, Clock::Instant now) const {
  if (running.size() >= kMost / 2) return 0;
  if (followers_ > 0) return followers_;
  if (looksAgain_) return 1;
  const bool isOneTried =
      std::ranges::any_of(running | std::views::keys, [&](const auto& id) { return refused_.contains(id); });
  return !isOneTried && (apart <= kFew || now >= nextTry_) ? 1 : 0;
}

void DownloadLine::started(const OfflineJob& job, Clock::Instant now) {
  isLinesTurn_ = isApart(job);
  if (!isLinesTurn_) return;
  refused_.try_emplace(job.id);
  nextTry_ = now + kBetweenTries;
  looksAgain_.reset();
  if (followers_ > 0) --followers_;
}

void DownloadLine::ended(const std::string& jobId, DownloadEnd end, Clock::Instant now) {
  if (end == DownloadEnd::complete) return arrived(jobId);
  // Somebody is there who answers.
  if (end == DownloadEnd::refused || end == DownloadEnd::unchanged) pause_.reset();
  Refused& refused = refused_[jobId];
  const auto pause = refused.pause.after(end);
  if (!pause) return forget(jobId);
  ++refused.times;
  refused.since = now;
  refused.until = now + *pause;

  busyInARow_ = end == DownloadEnd::busy ? busyInARow_ + 1 : 0;
  const bool isForAll =
      end == DownloadEnd::unanswered || end == DownloadEnd::away || busyInARow_ >= kManyInARow;
  if (!isForAll || now < pausedUntil_) return;
  pausedUntil_ = now + *pause_.after(end);
  busyInARow_ = 0;
  isLinesTurn_ = true;
}

void DownloadLine::arrived(const std::string& jobId) {
  endPause();
  pause_.reset();
  busyInARow_ = 0;
  if (refused_.erase(jobId) == 0) return;
  followers_ = kManyInARow;
  for (auto& [id, refused] : refused_) refused.until = {};
}

void DownloadLine::lookAgain(Clock::Instant now) {
  endPause();
  looksAgain_ = now;
}

}  // namespace velmor
