#pragma once

#include <exception>
#include <type_traits>
#include <utility>
#include <variant>

namespace velmor {

/// What an operation came to: its value or its failure. Lets code go on awaiting after a failure, which
/// C++ does not allow inside a catch block.
template <class T>
class Outcome {
 public:
  using Value = std::conditional_t<std::is_void_v<T>, std::monostate, T>;

  Outcome(Value value) : result_(std::in_place_index<0>, std::move(value)) {}
  Outcome(std::exception_ptr failure) : result_(std::in_place_index<1>, std::move(failure)) {}

  bool succeeded() const { return result_.index() == 0; }
  std::exception_ptr failure() const { return succeeded() ? nullptr : std::get<1>(result_); }

  /// The value, or the failure thrown again.
  const Value& value() const& {
    if (!succeeded()) std::rethrow_exception(std::get<1>(result_));
    return std::get<0>(result_);
  }
  Value value() && {
    if (!succeeded()) std::rethrow_exception(std::get<1>(result_));
    return std::get<0>(std::move(result_));
  }

 private:
  std::variant<Value, std::exception_ptr> result_;
};

/// Whether the step succeeded, for one whose failure changes nothing.
template <class Step>
bool attempt(Step step) noexcept {
  try {
    step();
    return true;
  } catch (...) {
    return false;
  }
}

}  // namespace velmor
