#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "auth/session_fence.h"
#include "core/json.h"
#include "desktop/media_player.h"
#include "speech/speech_events.h"
#include "speech/speech_synthesizer.h"
#include "speech/speech_validation.h"

namespace velmor {

/// Reads answers aloud, one at a time, and lets the desktop's media keys steer it. Main loop only.
class ReadAloud {
 public:
  struct Collaborators {
    SpeechEvents& events;
    SpeechSynthesizer& synthesizer;
    std::string applicationId;
    /// Whether the program is in front.
    std::function<bool()> isActive;
  };
  struct Request {
    std::string playbackId;
    std::optional<std::string> sourceId;
    std::vector<NativeSpeechSegment> segments;
    double rate;
    SpeechSynthesizer::Voice voice;
  };

  explicit ReadAloud(Collaborators with) : with_(std::move(with)) {}

  /// The form for the page; null before the first readout.
  const Json& state() const { return state_; }
  bool isPlayback(const std::string& playbackId) const {
    return state_.is_object() && state_.at("playbackId") == playbackId;
  }
  /// The voices that a request may choose from.
  std::vector<SpeechSynthesizer::Voice> voices() const;

  /// Throws `NativeSpeechFailure` for options that cannot be followed.
  Request request(Json options) const;
  /// In place of what is being read.
  void speak(Request request, const NativeAuthSessionFence::Authorization& authorization);
  void pause();
  void resume();
  void stop();
  /// Forgets everything and tells nobody.
  void reset();

 private:
  SpeechSynthesizer::Voice voiceFor(const std::string& id, const std::string& locale) const;
  void begun(std::size_t index);
  void setPaused(bool paused);
  void end(const char* status);
  void publish(const char* status);

  Collaborators with_;
  Json state_;
  std::vector<std::string> segmentIds_;
  std::unique_ptr<SpeechSynthesizer::Readout> readout_;
  std::unique_ptr<MediaPlayer> player_;
  bool paused_ = false;
};

}  // namespace velmor
