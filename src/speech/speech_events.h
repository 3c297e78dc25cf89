#pragma once

#include <cstdint>
#include <optional>

#include "auth/session_fence.h"
#include "core/json.h"
#include "core/notifications.h"

namespace velmor {

/// The dictation moved on; `state` is its form for the page.
struct DictationChanged {
  Json state;
};
/// The same for what is read aloud.
struct PlaybackChanged {
  Json state;
};

/// Tells the page of the owner whom the speech service serves. All events share one count, so that the page
/// can put them in order.
class SpeechEvents {
 public:
  explicit SpeechEvents(const NativeAuthSessionFence& fence) : fence_(fence) {}

  void serve(std::optional<NativeAuthSessionFence::Authorization> owner) { owner_ = std::move(owner); }
  /// Whether the session of the owner still lasts.
  bool isCurrent() const { return owner_ && fence_.isCurrent(*owner_); }
  bool isCurrent(const NativeAuthSessionFence::Authorization& authorization) const {
    return owner_ == authorization && isCurrent();
  }

  template <class Event>
  void publish(Json& state) {
    if (!isCurrent() || state.is_null()) return;
    state["revision"] = ++revision_;
    notify(Event{state});
  }

 private:
  const NativeAuthSessionFence& fence_;
  std::optional<NativeAuthSessionFence::Authorization> owner_;
  std::int64_t revision_ = 0;
};

}  // namespace velmor
