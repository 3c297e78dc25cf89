#pragma once

#include <glib.h>

#include <chrono>
#include <functional>
#include <memory>
#include <stdexcept>
#include <utility>

#include "core/spawn.h"

namespace velmor::test {

/// Longer than the program waits for anybody else, also where much else runs. Only a test that fails waits so
/// long.
constexpr std::chrono::minutes kPatience{1};

/// Runs the main loop until the condition holds; fails the test after `limit`.
inline void runUntil(const std::function<bool()>& condition, std::chrono::seconds limit = kPatience) {
  const auto end = std::chrono::steady_clock::now() + limit;
  // Last of all, or a condition that takes longer than a tick would leave no turn to what draws the windows.
  const guint tick = g_timeout_add_full(
      G_PRIORITY_LOW, 10, [](gpointer) -> gboolean { return G_SOURCE_CONTINUE; }, nullptr, nullptr);
  bool holds = condition();
  while (!holds && std::chrono::steady_clock::now() < end) {
    g_main_context_iteration(nullptr, TRUE);
    holds = condition();
  }
  g_source_remove(tick);
  // Not asked again: the moment may have passed.
  if (!holds) throw std::runtime_error("the awaited moment did not come");
}

/// Runs everything that is ready now.
inline void runReady() {
  while (g_main_context_iteration(nullptr, FALSE)) {
  }
}

/// Runs the main loop until the task has ended, and gives its value or throws its failure.
template <class T>
T await(Task<T> task, std::chrono::seconds limit = kPatience) {
  // Shared, because a task that takes too long goes on while the test fails.
  const auto result =
      std::make_shared<Outcome<T>>(std::make_exception_ptr(std::runtime_error("the task did not end")));
  const auto running = spawn(
      [result, task = std::move(task)]() mutable -> Task<> { *result = co_await outcome(std::move(task)); });
  runUntil([&] { return running.ended(); }, limit);
  if constexpr (std::is_void_v<T>) {
    result->value();
  } else {
    return std::move(*result).value();
  }
}

template <class T>
T await(Running<T> running, std::chrono::seconds limit = kPatience) {
  return await([](Running<T> task) -> Task<T> { co_return co_await task; }(std::move(running)), limit);
}

}  // namespace velmor::test
