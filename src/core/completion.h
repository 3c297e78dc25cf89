#pragma once

#include <algorithm>
#include <coroutine>
#include <exception>
#include <memory>
#include <optional>
#include <stop_token>
#include <type_traits>
#include <utility>
#include <vector>

#include "core/run_queue.h"
#include "core/task.h"

namespace velmor {

/// A result that arrives from outside the coroutines: from a callback, a button, a worker. The first
/// outcome counts and later ones are dropped, so a late callback can never answer a newer question.
/// Copies share the result. Main loop only.
template <class T = void>
class Completion {
  // Every waiter receives the result, so it is copied, never moved out to the first of them.
  static_assert(std::is_void_v<T> || std::is_copy_constructible_v<T>,
                "let large or unique results travel as shared_ptr");

 public:
  using Value = typename Outcome<T>::Value;

  bool settled() const { return state_->outcome.has_value(); }

  /// Returns whether this was the first outcome.
  bool settle(Outcome<T> outcome) const {
    if (settled()) return false;
    state_->outcome.emplace(std::move(outcome));
    for (Wait* wait : std::exchange(state_->waits, {})) wait->wake();
    return true;
  }
  bool resolve(Value value = {}) const { return settle(Outcome<T>(std::move(value))); }
  bool fail(std::exception_ptr failure) const { return settle(Outcome<T>(std::move(failure))); }
  template <class Failure>
    requires std::is_base_of_v<std::exception, Failure>
  bool fail(Failure failure) const {
    return fail(std::make_exception_ptr(std::move(failure)));
  }

 private:
  struct State;

  class Wait {
   public:
    Wait(std::shared_ptr<State> state, bool cancellable)
        : state_(std::move(state)), cancellable_(cancellable) {}
    Wait(const Wait&) = delete;

    bool await_ready() const noexcept { return false; }

    template <class Promise>
    bool await_suspend(std::coroutine_handle<Promise> waiting) {
      if (state_->outcome) return false;
      if (cancellable_) stop_ = waiting.promise().stop;
      if (stop_.stop_requested()) return false;
      waiting_ = waiting;
      state_->waits.push_back(this);
      onCancel_.emplace(stop_, Cancel{this});
      return true;
    }

    T await_resume() {
      onCancel_.reset();
      // Even if the result was on its way by then: whoever cancels a task may be gone.
      if (stop_.stop_requested()) throw Cancelled();
      if constexpr (std::is_void_v<T>) {
        state_->outcome->value();
      } else {
        return std::as_const(*state_->outcome).value();
      }
    }

    void wake() {
      post([waiting = waiting_] { waiting.resume(); });
    }

   private:
    struct Cancel {
      Wait* wait;
      void operator()() const {
        // No longer listed: the waiter is already waking.
        if (std::erase(wait->state_->waits, wait) != 0) wait->wake();
      }
    };

    std::shared_ptr<State> state_;
    bool cancellable_;
    std::stop_token stop_;
    std::coroutine_handle<> waiting_;
    std::optional<std::stop_callback<Cancel>> onCancel_;
  };

  struct State {
    std::optional<Outcome<T>> outcome;
    std::vector<Wait*> waits;
  };

 public:
  /// Waits for the outcome; cancelling the waiting task ends the wait with `Cancelled`.
  Wait wait() const { return Wait(state_, true); }
  /// Waits until the outcome is there even if the waiting task is cancelled: for work that is still
  /// writing and must not be left behind.
  Wait waitToEnd() const { return Wait(state_, false); }

 private:
  std::shared_ptr<State> state_ = std::make_shared<State>();
};

}  // namespace velmor
