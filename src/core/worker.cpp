#include "core/worker.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

namespace velmor {

struct WorkerPool::Threads {
  std::mutex mutex;
  std::condition_variable_any wake;
  std::deque<std::function<void()>> jobs;
  std::vector<std::jthread> threads;

  void work(const std::stop_token& stop) {
    for (;;) {
      std::function<void()> job;
      {
        std::unique_lock lock(mutex);
        wake.wait(lock, stop, [this] { return !jobs.empty(); });
        if (jobs.empty()) return;
        job = std::move(jobs.front());
        jobs.pop_front();
      }
      job();
    }
  }
};

WorkerPool::WorkerPool(int threads) : threads_(std::make_unique<Threads>()) {
  for (int i = 0; i < threads; ++i) {
    threads_->threads.emplace_back([all = threads_.get()](const std::stop_token& stop) { all->work(stop); });
  }
}

WorkerPool::~WorkerPool() {
  for (auto& thread : threads_->threads) thread.request_stop();
  threads_->threads.clear();
}

WorkerPool& WorkerPool::shared() {
  // Never destroyed: a blocked job must not hold up the end of the process.
  static auto* pool = new WorkerPool(std::max(2, static_cast<int>(std::thread::hardware_concurrency())));
  return *pool;
}

void WorkerPool::add(std::function<void()> job) {
  {
    const std::lock_guard lock(threads_->mutex);
    threads_->jobs.push_back(std::move(job));
  }
  threads_->wake.notify_one();
}

}  // namespace velmor
