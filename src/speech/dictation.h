#pragma once

#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "auth/session_fence.h"
#include "core/clock.h"
#include "core/json.h"
#include "core/spawn.h"
#include "speech/speech_events.h"
#include "speech/speech_recogniser.h"
#include "speech/speech_recognition.h"

namespace velmor {

/// Turns what a person says into text for the page, one session at a time. A session has an epoch: whatever
/// ends it takes the epoch away, and what still runs for an older one changes nothing. Main loop only.
class Dictation : public std::enable_shared_from_this<Dictation> {
 public:
  struct Collaborators {
    SpeechEvents& events;
    const SpeechRecognisers& recognisers;
    AsyncFunction<bool()> microphoneAccess;
    std::function<std::unique_ptr<NativeSpeechAudioInput>()> microphone;
    /// Whether the program is in front.
    std::function<bool()> isActive;
    Clock& clock;
  };

  explicit Dictation(Collaborators with) : with_(std::move(with)) {}

  /// The form for the page; null before the first session.
  const Json& state() const { return state_; }
  bool isSession(const std::string& sessionId) const {
    return state_.is_object() && state_.at("sessionId") == sessionId;
  }

  /// Returns once the microphone is open. Throws `NativeSpeechFailure`, or `Cancelled` when the session ended
  /// meanwhile.
  Task<> start(std::string sessionId, std::string locale, SessionGuard session);
  /// Closes the microphone; the last texts may still come.
  void beginFinish();
  /// The same, and returns after the last text.
  Task<> finish();
  void cancel();
  /// Forgets everything and tells nobody.
  void reset();

 private:
  using Authorization = NativeAuthSessionFence::Authorization;

  Task<> listen(std::string locale, std::string epoch, SessionGuard session);
  std::shared_ptr<NativeSpeechRecognizing> recognizerFor(const NativeSpeechLocaleChoice& choice,
                                                         const std::string& epoch,
                                                         const Authorization& authorization);
  void handleResult(const std::string& text, bool isFinal,
                    const std::vector<NativeSpeechDictationPhrase>& phrases);
  void fail(const std::exception_ptr& failure, const std::string& epoch, const Authorization& authorization);
  Task<> followTime();
  Task<> end(std::shared_ptr<NativeSpeechRecognizing> recognizer, std::string epoch);

  bool isFinishing() const { return finishing_ && !finishing_->ended(); }
  void stop();
  void publish(const char* status);
  void publishEnd(const char* status);

  Collaborators with_;
  Json state_;
  std::optional<std::string> epoch_;
  std::shared_ptr<NativeSpeechRecognizing> recognizer_, finishingRecognizer_;
  std::optional<Running<>> finishing_;
  Held<> timer_;
  std::string text_;
  Clock::Instant started_;
  std::optional<Clock::Instant> lastSpeech_;
};

}  // namespace velmor
