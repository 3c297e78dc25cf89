/*
 * Lets any number of coroutines sleep on one timer descriptor that the main loop watches. `sleep`
 * lists its end in a map ordered by time and sets the alarm to the earliest; `ring` resolves those
 * whose time has come and sets the alarm for the next. `next_` remembers what the alarm is set to,
 * so a later sleeper needs no system call.
 */
#include "core/clock.h"

#include <glib-unix.h>
#include <sys/timerfd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <map>
#include <system_error>

namespace velmor {
namespace {

using namespace std::chrono_literals;

/// GLib's own timers stand still while the computer sleeps, so one alarm of the system's wakes all sleepers.
class SystemClock : public Clock {
 public:
  SystemClock() : alarm_(timerfd_create(CLOCK_BOOTTIME, TFD_CLOEXEC | TFD_NONBLOCK)) {
    if (alarm_ < 0) throw std::system_error(errno, std::generic_category(), "timerfd_create");
    // The watch keeps a bare pointer to this object and is never removed, so the object must live
    // as long as the main loop runs.
    g_unix_fd_add(alarm_, G_IO_IN, &SystemClock::ring, this);
  }

  Instant now() const override {
    timespec time;
    clock_gettime(CLOCK_BOOTTIME, &time);
    return Instant(std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec));
  }
  Date date() const override { return std::chrono::system_clock::now(); }

  Task<> sleep(Duration duration) override {
    const Completion<> over;
    // Listed before `setAlarm` looks for the earliest end. The destructor takes the entry out
    // again however the wait ends, also by cancellation.
    const Sleeper sleeper(sleepers_, now() + duration, over);
    setAlarm();
    co_await over.wait();
  }

 private:
  using Sleepers = std::multimap<Instant, Completion<>>;

  class Sleeper {
   public:
    Sleeper(Sleepers& all, Instant end, Completion<> over)
        : all_(all), self_(all.emplace(end, std::move(over))) {}
    ~Sleeper() { all_.erase(self_); }
    Sleeper(const Sleeper&) = delete;

   private:
    Sleepers& all_;
    Sleepers::iterator self_;
  };

  /// An alarm that rings too early is set anew then.
  void setAlarm() {
    // A resolved sleeper stays in the map until its coroutine runs again, so settled entries are
    // passed over.
    const auto first =
        std::ranges::find_if(sleepers_, [](const auto& sleeper) { return !sleeper.second.settled(); });
    if (first == sleepers_.end() || first->first >= next_) return;
    next_ = first->first;
    const auto time = next_.time_since_epoch();
    // An end at 2.5 s after boot becomes 2 seconds and 500,000,000 nanoseconds.
    const itimerspec end{.it_interval = {},
                         .it_value = {.tv_sec = time / 1s, .tv_nsec = (time % 1s).count()}};
    timerfd_settime(alarm_, TFD_TIMER_ABSTIME, &end, nullptr);
  }

  static gboolean ring(int alarm, GIOCondition, gpointer self) {
    // Reading resets the timer's count; otherwise the descriptor would stay readable and the loop
    // would call this without pause.
    std::uint64_t rings;
    (void)!::read(alarm, &rings, sizeof rings);
    auto& clock = *static_cast<SystemClock*>(self);
    const auto end = clock.sleepers_.upper_bound(clock.now());
    // Resolving only posts the waiters to the queue, so none can erase its entry while this loop
    // walks the map.
    for (auto sleeper = clock.sleepers_.begin(); sleeper != end; ++sleeper) sleeper->second.resolve();
    // The alarm has gone off, so nothing is set any more; with the old value `setAlarm` would take
    // later ends as covered.
    clock.next_ = Instant::max();
    clock.setAlarm();
    return G_SOURCE_CONTINUE;
  }

  int alarm_;
  Sleepers sleepers_;
  Instant next_ = Instant::max();
};

}  // namespace

Clock& Clock::system() {
  // Never destroyed, because the main loop keeps pointing to it.
  static auto* clock = new SystemClock;
  return *clock;
}

}  // namespace velmor
