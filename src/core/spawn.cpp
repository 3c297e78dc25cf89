/*
 * Keeps a roll of the spawned tasks, so that they can be cancelled by span and the lasting ones
 * waited for. Each `Listed` enters itself when built and leaves when destroyed; the roll does not
 * own it.
 */
#include "core/spawn.h"

#include <vector>

namespace velmor {
namespace detail {

/// All spawned tasks that have not ended. Main loop only.
struct Roll {
  std::vector<Listed*> tasks;
  Completion<> lastingEnded;

  static Roll& shared() {
    static auto* roll = new Roll;
    return *roll;
  }
  bool hasLasting() const {
    return std::ranges::any_of(tasks, [](const Listed* task) { return task->span_ == Span::lasting; });
  }
  void cancel(Span span) const {
    const auto running = tasks;  // Cancelling runs callbacks, but no task ends inside them.
    for (Listed* task : running) {
      if (task->span_ == span) task->stop_.request_stop();
    }
  }
};

Listed::Listed(std::stop_source stop, Span span) : stop_(std::move(stop)), span_(span) {
  Roll::shared().tasks.push_back(this);
}

Listed::~Listed() {
  Roll& roll = Roll::shared();
  std::erase(roll.tasks, this);
  // The task is already off the roll here, so the last lasting one finds none left. A fresh
  // completion is in place before the waiters are told.
  if (span_ == Span::lasting && !roll.hasLasting()) std::exchange(roll.lastingEnded, {}).resolve();
}

}  // namespace detail

Task<> lastingWork() {
  // Checked again after each wake, since another lasting task may have started meanwhile.
  while (detail::Roll::shared().hasLasting()) {
    const Completion<> ended = detail::Roll::shared().lastingEnded;
    co_await ended.wait();
  }
}

void cancelSessionWork() { detail::Roll::shared().cancel(detail::Span::session); }
void cancelSharedWork() { detail::Roll::shared().cancel(detail::Span::shared); }

}  // namespace velmor
