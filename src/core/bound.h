#pragma once

#include <utility>

#include "core/task.h"

namespace velmor {

/// `co_await bound(guard, f())` awaits `f` and then asks the guard, which throws when the account it
/// stands for is no longer the current one. That failure wins over the outcome of `f`.
template <class Guard, class T>
Task<T> bound(Guard guard, Task<T> task) {
  auto result = co_await outcome(std::move(task), {});
  guard.requireCurrent();
  if constexpr (std::is_void_v<T>) {
    result.value();
  } else {
    co_return std::move(result).value();
  }
}

}  // namespace velmor
