#pragma once

#include <string>
#include <vector>

#include "auth/session_fence.h"
#include "core/json.h"
#include "core/notifications.h"
#include "speech/dictation.h"
#include "speech/read_aloud.h"

namespace velmor {

/// The page's voice controls. It serves one session at a time and drops everything with it; a dictation also
/// ends when the program is no longer in front. Nothing that is said or read leaves the computer or the
/// memory. Main loop only.
class NativeSpeechService {
 public:
  struct Collaborators {
    const NativeAuthSessionFence& fence;
    const SpeechRecognisers& recognisers;
    AsyncFunction<bool()> microphoneAccess;
    std::function<std::unique_ptr<NativeSpeechAudioInput>()> microphone;
    SpeechSynthesizer& synthesizer;
    std::string applicationId;
    /// Whether the program is in front.
    std::function<bool()> isActive;
    Clock& clock;
  };

  explicit NativeSpeechService(const Collaborators& with);
  ~NativeSpeechService() { reset(); }

  /// Answers one call of the page. Throws `NativeSpeechFailure`, and `Cancelled` for the start of a dictation
  /// that ended before it began.
  Task<Json> handle(std::string method, Json options, SessionGuard session);
  /// Closes the microphone and is silent. The page is not told.
  void reset();

 private:
  // One for each method that the page may call.
  Task<Json> capabilities(Json options, SessionGuard session);
  Task<Json> prepareDictation(Json options, SessionGuard session);
  Task<Json> startDictation(Json options, SessionGuard session);
  Task<Json> finishDictation(Json options, SessionGuard session);
  Task<Json> cancelDictation(Json options, SessionGuard session);
  Task<Json> speak(Json options, SessionGuard session);
  template <auto Step>
  Task<Json> steer(Json options, SessionGuard session);
  Task<Json> getState(Json options, SessionGuard session);

  const SpeechRecognisers& recognisers_;
  const std::function<bool()> isActive_;
  SpeechEvents events_;
  std::shared_ptr<Dictation> dictation_;
  ReadAloud readAloud_;
  std::vector<Observer> observers_;
};

}  // namespace velmor
