#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>

#include "core/clock.h"
#include "platform/gobject.h"

namespace velmor {

/// Knows when the person last typed in the program's windows, or clicked where they can, so that nothing
/// takes the keyboard away from them in the middle of a sentence. Main loop only.
class Typing {
 public:
  /// `counts` chooses the windows.
  Typing(std::function<bool(GtkWindow*)> counts, Clock& clock);

  bool isLaterThan(Clock::Instant time) const { return typed_->latest > time; }

 private:
  struct Typed {
    std::function<bool(GtkWindow*)> counts;
    Clock& clock;
    Clock::Instant latest = Clock::Instant::min();
  };
  static void watch(GtkWindow* window, const std::shared_ptr<Typed>& typed);

  const std::shared_ptr<Typed> typed_;
  std::unique_ptr<Connection> windows_;
};

}  // namespace velmor
