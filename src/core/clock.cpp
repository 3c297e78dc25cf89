#include "core/clock.h"

#include <glib.h>

#include <memory>

namespace velmor {
namespace {

class SystemClock : public Clock {
 public:
  Instant now() const override { return std::chrono::steady_clock::now(); }
  Date date() const override { return std::chrono::system_clock::now(); }

  Task<> sleep(Duration duration) override {
    const Completion<> over;
    const Timer timer(duration, over);
    co_await over.wait();
  }

 private:
  class Timer {
   public:
    Timer(Duration duration, Completion<> over) : over_(std::move(over)) {
      const auto time = std::chrono::ceil<std::chrono::milliseconds>(std::max(duration, Duration::zero()));
      source_ = g_timeout_add(static_cast<guint>(time.count()), &Timer::fire, this);
    }
    ~Timer() {
      if (source_ != 0) g_source_remove(source_);
    }
    Timer(const Timer&) = delete;

   private:
    static gboolean fire(gpointer self) {
      auto* timer = static_cast<Timer*>(self);
      timer->source_ = 0;
      timer->over_.resolve();
      return G_SOURCE_REMOVE;
    }
    Completion<> over_;
    guint source_;
  };
};

}  // namespace

Clock& Clock::system() {
  static auto* clock = new SystemClock;
  return *clock;
}

}  // namespace velmor
