#pragma once

#include "core/clock.h"
#include "desktop/loudspeaker.h"
#include "speech/speech_synthesizer.h"

namespace velmor {

/// The voices of flite: English only, small, and the same on every desktop.
class FliteSynthesizer : public SpeechSynthesizer {
 public:
  explicit FliteSynthesizer(Clock& clock) : clock_(clock) {}

  std::vector<Voice> voices() const override;
  std::unique_ptr<Readout> read(const Voice& voice, std::vector<Utterance> utterances,
                                Listener listener) override;

  /// One sentence as `sayableSentences` gives it. Callable from any thread.
  static Loudspeaker::Speech say(const std::string& voice, const std::string& sentence, float rate,
                                 float pitch);

 private:
  Clock& clock_;
};

}  // namespace velmor
