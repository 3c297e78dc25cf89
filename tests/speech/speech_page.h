#pragma once

#include <string>
#include <utility>
#include <vector>

#include "auth/session_fence.h"
#include "core/notifications.h"
#include "speech/speech_events.h"
#include "speech/speech_failure.h"
#include "speech/speech_service.h"
#include "support/loop.h"

namespace velmor::test {

using Voice = NativeSpeechService;

/// Calls the speech service as the page of a signed-in owner does, and notes what the page is told.
class SpeechPage {
 public:
  using Method = Task<Json> (NativeSpeechService::*)(Json, SessionGuard);

  SpeechPage() { fence.update(1, "ada"); }

  /// Begins a call; `answer` gives its end.
  Running<Json> call(NativeSpeechService& service, Method method, const Json& options) {
    return spawn(
        [&service, method, options, session = SessionGuard{fence, *fence.authorization()}]() -> Task<Json> {
          service.serve(session);
          co_return co_await (service.*method)(options, session);
        });
  }
  /// The answer, the code of a failure, or "cancelled".
  static Json answer(const Running<Json>& call) {
    try {
      return await(call);
    } catch (const NativeSpeechFailure& failure) {
      return failure.code();
    } catch (const Cancelled&) {
      return "cancelled";
    }
  }

  /// The statuses since the last look, without repetitions.
  std::vector<std::string> statuses() { return std::exchange(statuses_, {}); }

  NativeAuthSessionFence fence;
  /// The last events.
  Json dictation, playback;

 private:
  void note(Json& last, const Json& state) {
    last = state;
    const std::string status = state.at("status");
    if (statuses_.empty() || statuses_.back() != status) statuses_.push_back(status);
  }

  std::vector<std::string> statuses_;
  Observer dictations_ =
      observe<DictationChanged>([this](const auto& event) { note(dictation, event.state); });
  Observer playbacks_ = observe<PlaybackChanged>([this](const auto& event) { note(playback, event.state); });
};

}  // namespace velmor::test
