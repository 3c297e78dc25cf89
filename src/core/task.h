#pragma once

#include <concepts>
#include <coroutine>
#include <exception>
#include <functional>
#include <optional>
#include <source_location>
#include <stop_token>
#include <type_traits>
#include <utility>

#include "core/cause.h"
#include "core/outcome.h"

namespace velmor {

/// Thrown by a wait that was cut short because its task was cancelled.
class Cancelled : public std::exception {
 public:
  const char* what() const noexcept override { return "cancelled"; }
};

template <class T = void>
class Task;

namespace detail {

struct PromiseBase {
  std::coroutine_handle<> caller = std::noop_coroutine();
  std::stop_token stop;

  struct ResumeCaller {
    bool await_ready() const noexcept { return false; }
    template <class Promise>
    std::coroutine_handle<> await_suspend(std::coroutine_handle<Promise> self) const noexcept {
      return self.promise().caller;
    }
    void await_resume() const noexcept {}
  };

  std::suspend_always initial_suspend() const noexcept { return {}; }
  ResumeCaller final_suspend() const noexcept { return {}; }
};

template <class T>
struct Promise : PromiseBase {
  using Result = T;
  std::optional<Outcome<T>> outcome;

  Task<T> get_return_object();
  void unhandled_exception() noexcept { outcome.emplace(std::current_exception()); }
  template <class U = T>
  void return_value(U&& value) {
    outcome.emplace(typename Outcome<T>::Value(std::forward<U>(value)));
  }
};

template <>
struct Promise<void> : PromiseBase {
  using Result = void;
  std::optional<Outcome<void>> outcome;

  Task<void> get_return_object();
  void unhandled_exception() noexcept { outcome.emplace(std::current_exception()); }
  void return_void() { outcome.emplace(std::monostate{}); }
};

}  // namespace detail

/// Asynchronous work on the main loop. It starts when it is awaited, once, and shares the cancellation of
/// the task that awaits it; `spawn` starts one that stands on its own. Between two awaits nothing else
/// runs on the main loop.
template <class T>
class [[nodiscard, clang::coro_return_type, clang::coro_lifetimebound]] Task {
 public:
  using promise_type = detail::Promise<T>;
  using Handle = std::coroutine_handle<promise_type>;

  explicit Task(Handle handle) : handle_(handle) {}
  Task(Task&& other) noexcept : handle_(std::exchange(other.handle_, nullptr)) {}
  Task& operator=(Task&&) = delete;
  ~Task() {
    if (handle_) handle_.destroy();
  }

  struct Awaiter {
    Handle task;
    bool await_ready() const noexcept { return false; }
    template <class Promise>
    std::coroutine_handle<> await_suspend(std::coroutine_handle<Promise> caller) const noexcept {
      task.promise().caller = caller;
      task.promise().stop = caller.promise().stop;
      return task;
    }
    T await_resume() const {
      if constexpr (std::is_void_v<T>) {
        task.promise().outcome->value();
      } else {
        return std::move(*task.promise().outcome).value();
      }
    }
  };
  Awaiter operator co_await() && noexcept { return Awaiter{handle_}; }

 private:
  Handle handle_;
};

template <class T>
Task<T> detail::Promise<T>::get_return_object() {
  return Task<T>(std::coroutine_handle<Promise<T>>::from_promise(*this));
}
inline Task<void> detail::Promise<void>::get_return_object() {
  return Task<void>(std::coroutine_handle<Promise<void>>::from_promise(*this));
}

/// A stored function that starts a task: `AsyncFunction<std::string(int)>`. The compiler's check that only
/// coroutines make tasks keeps `std::function` from returning one.
template <class Signature>
class AsyncFunction;

template <class T, class... Arguments>
class AsyncFunction<T(Arguments...)> {
 public:
  AsyncFunction() = default;
  template <class Start>
    requires(!std::same_as<Start, AsyncFunction>)
  AsyncFunction(Start start)
      : start_([start = std::move(start)](Arguments... arguments) mutable {
          return Made{start(std::forward<Arguments>(arguments)...)};
        }) {}

  explicit operator bool() const { return static_cast<bool>(start_); }
  [[clang::coro_wrapper]] Task<T> operator()(Arguments... arguments) const {
    return std::move(start_(std::forward<Arguments>(arguments)...).task);
  }

 private:
  struct Made {
    Task<T> task;
  };
  std::function<Made(Arguments...)> start_;
};

/// `co_await outcome(f())` gives the failure of `f` as a value, and tells it to whoever looks for a cause.
/// Without a place it doesn't, for what only hands the failure on.
template <class T>
Task<Outcome<T>> outcome(Task<T> task,
                         std::optional<std::source_location> place = std::source_location::current()) {
  try {
    if constexpr (std::is_void_v<T>) {
      co_await std::move(task);
      co_return Outcome<T>(std::monostate{});
    } else {
      co_return Outcome<T>(co_await std::move(task));
    }
  } catch (...) {
    if (place) traceFailure(*place, std::current_exception());
    co_return Outcome<T>(std::current_exception());
  }
}

/// `co_await currentStop()` gives the stop token of the running task, for work that looks at it itself.
struct CurrentStop {
  std::stop_token stop;
  bool await_ready() const noexcept { return false; }
  template <class Promise>
  bool await_suspend(std::coroutine_handle<Promise> caller) noexcept {
    stop = caller.promise().stop;
    return false;
  }
  std::stop_token await_resume() noexcept { return std::move(stop); }
};
inline CurrentStop currentStop() { return {}; }

/// `co_await stopIfCancelled()` throws `Cancelled` once the running task was cancelled.
struct StopIfCancelled : CurrentStop {
  void await_resume() const {
    if (stop.stop_requested()) throw Cancelled();
  }
};
inline StopIfCancelled stopIfCancelled() { return {}; }

}  // namespace velmor
