#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "core/completion.h"
#include "core/task.h"

namespace velmor {

/// Something that is going on or not, and that others can wait out. Main loop only.
class Ongoing {
  struct End {
    void operator()(Ongoing* ongoing) const { std::exchange(ongoing->end_, std::nullopt)->resolve(); }
  };

 public:
  /// It goes on until this goes away.
  using Span = std::unique_ptr<Ongoing, End>;

  [[nodiscard]] Span begin() {
    end_.emplace();
    return Span(this);
  }
  bool now() const { return end_.has_value(); }
  Task<> over() {
    while (end_) {
      const auto end = *end_;
      co_await end.wait();
    }
  }

 private:
  std::optional<Completion<>> end_;
};

}  // namespace velmor
