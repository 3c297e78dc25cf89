#pragma once

#include <deque>
#include <memory>

#include "core/completion.h"
#include "core/task.h"

namespace velmor {

/// Lets tasks through one at a time, in the order in which they asked: for steps that await in between and
/// must still not overlap. Or a few at a time, for what would take too much all at once. Outlives every turn.
/// Main loop only.
class Turns {
 public:
  explicit Turns(int atOnce = 1) : left_(atOnce) {}

  struct Pass {
    void operator()(Turns* turns) const { turns->pass(); }
  };
  /// The next task's turn begins when this goes away.
  using Turn = std::unique_ptr<Turns, Pass>;

  Task<Turn> next() {
    if (left_ == 0) {
      const Completion<> called;
      waiting_.push_back(called);
      try {
        co_await called.wait();
      } catch (...) {
        // The turn goes to the one behind, also when it had just come.
        if (!called.fail(std::current_exception())) pass();
        throw;
      }
    } else {
      --left_;
    }
    co_return Turn(this);
  }

 private:
  void pass() {
    while (!waiting_.empty()) {
      const auto next = waiting_.front();
      waiting_.pop_front();
      if (next.resolve()) return;
    }
    ++left_;
  }

  int left_;
  std::deque<Completion<>> waiting_;
};

}  // namespace velmor
