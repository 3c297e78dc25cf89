#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/task.h"
#include "speech/speech_recogniser.h"

namespace velmor {

/// A language for dictation, with the recogniser that serves it.
struct NativeSpeechLocaleChoice {
  std::string id;
  std::string engine;
  bool installed = false;
  std::shared_ptr<SpeechRecogniser> recogniser;

  bool isLegacy() const { return engine == "legacy"; }
};

/// Asks the recognisers each time, because languages come and go while the program runs.
namespace NativeSpeechRecognitionSupport {

Task<std::vector<NativeSpeechLocaleChoice>> localeChoices(const SpeechRecognisers& recognisers);
Task<std::optional<NativeSpeechLocaleChoice>> choice(const SpeechRecognisers& recognisers,
                                                     std::string locale);

/// Returns once the language can be used. `ensureCurrent` is called after each wait and throws when the work
/// is no longer wanted. Throws `NativeSpeechFailure`.
Task<> prepareModel(NativeSpeechLocaleChoice choice, bool download, std::function<void()> ensureCurrent);

}  // namespace NativeSpeechRecognitionSupport
}  // namespace velmor
