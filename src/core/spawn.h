#pragma once

#include <chrono>
#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <type_traits>
#include <utility>

#include "core/completion.h"
#include "core/run_queue.h"
#include "core/task.h"

namespace velmor {

namespace detail {

/// What quitting and sleeping do with a spawned task.
enum class Span {
  session,  // cancelled when the program quits
  shared,   // cancelled later, because lasting tasks may wait for it
  lasting,  // owed to somebody: quitting and sleeping wait for it a while
  nested,   // part of another task, which cancels it
};

/// Lists a running task until it ends.
class Listed {
 public:
  Listed(std::stop_source stop, Span span);
  ~Listed();
  Listed(const Listed&) = delete;

 private:
  friend struct Roll;
  std::stop_source stop_;
  Span span_;
};

/// The coroutine under a spawned task: nobody awaits it and its frame frees itself.
struct Root {
  struct promise_type {
    std::stop_token stop;
    Root get_return_object() { return {std::coroutine_handle<promise_type>::from_promise(*this)}; }
    std::suspend_always initial_suspend() const noexcept { return {}; }
    std::suspend_never final_suspend() const noexcept { return {}; }
    void return_void() const noexcept {}
    [[noreturn]] void unhandled_exception() const noexcept { std::terminate(); }
  };
  std::coroutine_handle<promise_type> handle;
};

template <class T, class Start>
Root root([[maybe_unused]] std::unique_ptr<Listed> listed, Completion<T> done, Start start) {
  // An owner that cancels its task before it began may be gone by now.
  const std::stop_token stop = co_await currentStop();
  if (stop.stop_requested()) {
    done.fail(Cancelled());
  } else {
    done.settle(co_await outcome(start()));
  }
}

}  // namespace detail

/// A spawned task. Dropping this handle lets the task run on; awaiting it shares its result with every
/// other waiter, and cancelling a waiter leaves the task alone.
template <class T = void>
class Running {
 public:
  Running() = default;
  Running(std::stop_source stop, Completion<T> done) : stop_(std::move(stop)), done_(std::move(done)) {}

  void cancel() { stop_.request_stop(); }
  bool cancelled() const { return stop_.stop_requested(); }
  bool ended() const { return done_.settled(); }
  auto operator co_await() const { return done_.wait(); }
  /// As awaiting, but lasts until the task has ended even if the waiter is cancelled.
  auto toEnd() const { return done_.waitToEnd(); }

 private:
  std::stop_source stop_;
  Completion<T> done_;
};

/// As for a task: gives the failure of a spawned one as a value.
template <class T>
Task<Outcome<T>> outcome(Running<T> running,
                         std::optional<std::source_location> place = std::source_location::current()) {
  const auto wait = [](Running<T> task) -> Task<T> { co_return co_await task; };
  co_return co_await outcome(wait(std::move(running)), place);
}

/// Holds a spawned task for its owner: it is cancelled when this goes away or takes another.
template <class T = void>
class Held {
 public:
  Held() = default;
  Held(const Held&) = delete;
  ~Held() { cancel(); }
  Held& operator=(Running<T> task) {
    cancel();
    task_ = std::move(task);
    return *this;
  }

  void cancel() {
    if (task_) task_->cancel();
  }
  bool runs() const { return task_ && !task_->ended(); }

 private:
  std::optional<Running<T>> task_;
};

namespace detail {

template <class Start>
auto launch(Span span, Start start) {
  using T = typename std::invoke_result_t<Start&>::promise_type::Result;
  const std::stop_source stop;
  const Completion<T> done;
  const auto handle = root<T>(std::make_unique<Listed>(stop, span), done, std::move(start)).handle;
  handle.promise().stop = stop.get_token();
  post([handle] { handle.resume(); });
  return Running<T>(stop, done);
}

}  // namespace detail

/// Starts a task with a cancellation of its own from the run queue, in order of creation, never inside
/// the current step. `start` gives the task; it and all it captures live until the task has ended, so a
/// capturing lambda is safe here, but its coroutine's own parameters must be values.
template <class Start>
  requires std::invocable<Start&>
auto spawn(Start start) {
  return detail::launch(detail::Span::session, std::move(start));
}
/// The same for a method; the owner is kept alive while the task runs.
template <class Owner, class Method, class... Values>
  requires std::is_member_function_pointer_v<Method>
auto spawn(std::shared_ptr<Owner> owner, Method method, Values... values) {
  using Call = decltype((std::declval<Owner&>().*method)(std::declval<Values>()...));
  return spawn([owner = std::move(owner), method, ... values = std::move(values)]() mutable -> Call {
    co_return co_await ((*owner).*method)(std::move(values)...);
  });
}

/// As `spawn`, for work that must finish whatever happens: a checkpoint, a message the service is owed.
template <class Start>
  requires std::invocable<Start&>
auto spawnLasting(Start start) {
  return detail::launch(detail::Span::lasting, std::move(start));
}

/// As `spawn`, for work whose result lasting tasks may wait for too.
template <class Start>
  requires std::invocable<Start&>
auto spawnShared(Start start) {
  return detail::launch(detail::Span::shared, std::move(start));
}

/// A spawned part of the current task, for what a task does side by side. It ends with this handle at the
/// latest, and quitting leaves it to that task.
template <class T = void>
class Part : public Running<T> {
 public:
  template <class Start>
  explicit Part(Start start) : Running<T>(detail::launch(detail::Span::nested, std::move(start))) {}
  ~Part() { this->cancel(); }
  Part(const Part&) = delete;
};

/// Ends when no lasting task runs any more. The caller sets the limit.
Task<> lastingWork();
/// Cancels every task that is neither lasting nor shared.
void cancelSessionWork();
/// Cancels what `spawnShared` started: quitting does it once no lasting task waits for it any more.
void cancelSharedWork();

}  // namespace velmor
