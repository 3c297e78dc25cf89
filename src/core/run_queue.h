#pragma once

#include <functional>

namespace velmor {

/// Adds a step to the main loop. Steps run one after another, in the order in which they were posted,
/// and never inside the call that posts them. Callable from any thread.
void post(std::function<void()> step);

}  // namespace velmor
