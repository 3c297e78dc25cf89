#pragma once

#include "speech/speech_recogniser.h"

namespace velmor {

/// US English, wherever the model's package is installed. It gets every fifth word wrong in a quiet room.
class PocketsphinxRecogniser : public SpeechRecogniser {
 public:
  std::string engine() const override { return "dictation"; }
  std::vector<std::string> locales() const override { return {"en-US"}; }
  Task<NativeSpeechModelState> modelState(std::string locale) const override;
  /// The model comes with its package only.
  Task<> fetchModel(std::string) override { co_return; }
  std::unique_ptr<SpeechListener> listen(const std::string& locale) const override;
};

}  // namespace velmor
