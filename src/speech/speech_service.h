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

  /// To be called before each call of the page. Throws `NativeSpeechFailure` for a session that is over, and
  /// drops what belongs to another.
  void serve(const SessionGuard& session);

  // What the page may call, with its options. All throw `NativeSpeechFailure`, and the start of a dictation
  // that ended before it began `Cancelled`.
  Task<Json> capabilities(Json options, SessionGuard session);
  Task<Json> prepareDictation(Json options, SessionGuard session);
  Task<Json> startDictation(Json options, SessionGuard session);
  Task<Json> finishDictation(Json options, SessionGuard session);
  Task<Json> cancelDictation(Json options, SessionGuard session);
  Task<Json> speak(Json options, SessionGuard session);
  Task<Json> pause(Json options, SessionGuard session);
  Task<Json> resume(Json options, SessionGuard session);
  Task<Json> stop(Json options, SessionGuard session);
  Task<Json> getState(Json options, SessionGuard session);

  /// Closes the microphone and is silent. The page is not told.
  void reset();

 private:
  bool isPlaying(const Json& options) const;

  const SpeechRecognisers& recognisers_;
  const std::function<bool()> isActive_;
  SpeechEvents events_;
  std::shared_ptr<Dictation> dictation_;
  ReadAloud readAloud_;
  std::vector<Observer> observers_;
};

}  // namespace velmor
