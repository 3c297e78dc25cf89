#include "core/run_queue.h"

#include <glib.h>

#include <chrono>
#include <deque>
#include <mutex>
#include <utility>

namespace velmor {
namespace {

// Below the priority of redraws the window would freeze while steps keep arriving; a turn longer than
// half a frame would make it stutter.
constexpr int kPriority = G_PRIORITY_HIGH_IDLE + 20;
constexpr auto kTurn = std::chrono::milliseconds(8);

class RunQueue {
 public:
  static RunQueue& shared() {
    static auto* queue = new RunQueue;  // Workers may still post while the process ends.
    return *queue;
  }

  void post(std::function<void()> step) {
    const std::lock_guard lock(mutex_);
    steps_.push_back(std::move(step));
    g_source_set_ready_time(source_, 0);
  }

 private:
  RunQueue() {
    static GSourceFuncs functions = {nullptr, nullptr, &RunQueue::dispatch, nullptr, nullptr, nullptr};
    source_ = g_source_new(&functions, sizeof(GSource));
    g_source_set_name(source_, "velmor run queue");
    g_source_set_priority(source_, kPriority);
    g_source_attach(source_, nullptr);
  }

  static gboolean dispatch(GSource*, GSourceFunc, gpointer) {
    shared().runTurn();
    return G_SOURCE_CONTINUE;
  }

  void runTurn() {
    const auto end = std::chrono::steady_clock::now() + kTurn;
    do {
      const auto step = next();
      if (!step) return;
      step();
    } while (std::chrono::steady_clock::now() < end);
  }

  std::function<void()> next() {
    const std::lock_guard lock(mutex_);
    if (steps_.empty()) {
      g_source_set_ready_time(source_, -1);
      return nullptr;
    }
    auto step = std::move(steps_.front());
    steps_.pop_front();
    return step;
  }

  std::mutex mutex_;
  std::deque<std::function<void()>> steps_;
  GSource* source_ = nullptr;
};

}  // namespace

void post(std::function<void()> step) { RunQueue::shared().post(std::move(step)); }

}  // namespace velmor
