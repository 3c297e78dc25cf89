#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

#include "core/completion.h"
#include "core/run_queue.h"
#include "core/task.h"

namespace velmor {

namespace detail {

template <class Work>
struct WorkResult : std::invoke_result<Work&> {};
template <class Work>
  requires std::is_invocable_v<Work&, std::stop_token>
struct WorkResult<Work> : std::invoke_result<Work&, std::stop_token> {};

}  // namespace detail

/// Threads for heavy or blocking work. Jobs start in order of arrival.
class WorkerPool {
 public:
  explicit WorkerPool(int threads);
  /// Waits for the jobs that were already given.
  ~WorkerPool();
  WorkerPool(const WorkerPool&) = delete;

  /// One thread a core, for work that stands on its own.
  static WorkerPool& shared();

  void add(std::function<void()> job);

  /// Runs `work` on one of the threads and gives its value. `work` may take a stop token to look at
  /// between chunks. The wait lasts until the work has ended, also when its task is cancelled.
  template <class Work, class T = typename detail::WorkResult<Work>::type>
  Task<T> run(Work work) {
    const std::stop_token stop = co_await currentStop();
    const Completion<std::shared_ptr<Outcome<T>>> done;
    add([work = std::make_shared<Work>(std::move(work)), stop, done]() mutable {
      auto result = std::make_shared<Outcome<T>>(perform<T>(*work, stop));
      work.reset();  // What the work holds is released on the thread that used it.
      post([done, result = std::move(result)] { done.resolve(result); });
    });
    const auto result = co_await done.waitToEnd();
    if constexpr (std::is_void_v<T>) {
      result->value();
    } else {
      co_return std::move(*result).value();
    }
  }

 private:
  template <class T, class Work>
  static Outcome<T> perform(Work& work, const std::stop_token& stop) {
    const auto call = [&] {
      if constexpr (std::is_invocable_v<Work&, std::stop_token>) {
        return work(stop);
      } else {
        return work();
      }
    };
    try {
      if constexpr (std::is_void_v<T>) {
        call();
        return std::monostate{};
      } else {
        return call();
      }
    } catch (...) {
      return std::current_exception();
    }
  }

  struct Threads;
  std::unique_ptr<Threads> threads_;
};

/// `co_await onWorker(f)` runs `f` on a worker thread; see `WorkerPool::run`.
template <class Work>
[[clang::coro_wrapper]] auto onWorker(Work work) {
  return WorkerPool::shared().run(std::move(work));
}

/// A plain synchronous object that only one thread of its own ever touches. Its calls run one after
/// another, in the order in which they were awaited.
template <class T>
class Isolated {
 public:
  explicit Isolated(std::unique_ptr<T> object) : object_(std::move(object)) {}

  /// `call` takes a `T&` and gives a value; it must not keep references to the object.
  template <class Call>
  [[clang::coro_wrapper]] auto run(Call call) {
    return thread_.run([object = object_, call = std::move(call)]() mutable { return call(*object); });
  }

 private:
  std::shared_ptr<T> object_;
  WorkerPool thread_{1};
};

}  // namespace velmor
