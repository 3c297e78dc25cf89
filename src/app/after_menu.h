#pragma once

#include <chrono>
#include <functional>
#include <utility>

#include "core/clock.h"
#include "core/spawn.h"

namespace velmor {

/// Runs a command once the menu that it was chosen from has closed. Until then KDE drops what is copied, and
/// GNOME lets the command raise no window, nor the browser.
inline Running<> afterMenu(std::function<void()> command) {
  return spawn([command = std::move(command)]() -> Task<> {
    co_await Clock::system().sleep(std::chrono::milliseconds(100));
    command();
  });
}

}  // namespace velmor
