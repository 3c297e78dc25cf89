#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/task.h"
#include "desktop/samples.h"

namespace velmor {

enum class NativeSpeechModelState { unsupported, supported, downloading, installed };

/// A moment of the sound, as a fraction of seconds since its start.
struct SpeechTime {
  std::int64_t value = 0;
  std::int32_t timescale = 0;
  std::int64_t epoch = 0;

  double seconds() const { return static_cast<double>(value) / timescale; }
};

/// A text that a recogniser heard. One that is not final may still change.
struct RecognisedText {
  std::string text;
  bool isFinal = false;
  /// The stretch of sound it stands for. Texts that are the whole transcript have none.
  SpeechTime start, duration;
};

/// Speech on its way to text. One thread uses it, and it may take its time.
class SpeechListener {
 public:
  virtual ~SpeechListener() = default;
  virtual std::vector<RecognisedText> hear(const Samples& samples) = 0;
  /// There is no more sound.
  virtual std::vector<RecognisedText> finish() = 0;
};

/// Turns speech into text on this computer. To add one, list it in `speech.cpp`.
class SpeechRecogniser {
 public:
  virtual ~SpeechRecogniser() = default;

  /// "legacy" if each text is the whole transcript; "analyzer" or "dictation" if it is a piece of it, the
  /// first for the better one: it comes before the others where several know a language.
  virtual std::string engine() const = 0;
  virtual std::vector<std::string> locales() const = 0;
  virtual Task<NativeSpeechModelState> modelState(std::string locale) const = 0;
  /// Fetches what the language needs. Throws `NativeSpeechFailure::languageModelLimit` if there is no room
  /// for another language.
  virtual Task<> fetchModel(std::string locale) = 0;
  /// Called on the listener's thread.
  virtual std::unique_ptr<SpeechListener> listen(const std::string& locale) const = 0;
};

using SpeechRecognisers = std::vector<std::shared_ptr<SpeechRecogniser>>;

}  // namespace velmor
