#pragma once

#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/clock.h"
#include "core/task.h"
#include "desktop/microphone.h"
#include "speech/listening.h"
#include "speech/recognition_support.h"
#include "speech/transcript_ranges.h"

namespace velmor {

/// One dictation from the microphone to its text. It is started once. Main loop only; whoever awaits one of
/// its tasks keeps it alive.
class NativeSpeechRecognizing {
 public:
  struct Setup {
    NativeSpeechLocaleChoice choice;
    std::unique_ptr<NativeSpeechAudioInput> audio;
    Clock& clock;
    /// The whole text so far, whether its last part is final, and its phrases.
    std::function<void(const std::string&, bool, const std::vector<NativeSpeechDictationPhrase>&)> onResult;
    std::function<void(std::exception_ptr)> onError;
  };

  explicit NativeSpeechRecognizing(Setup with) : setup(std::move(with)) {}
  virtual ~NativeSpeechRecognizing() = default;

  /// Returns once the microphone is open. Ends with `Cancelled` when the dictation is finished or cancelled
  /// meanwhile.
  Task<> start();
  /// Closes the microphone and waits a moment for the last texts.
  Task<> finish();
  /// Ends at once. Nothing is reported after it.
  void cancel();

 protected:
  virtual void handle(const RecognisedText& heard) = 0;
  virtual void fail(const std::exception_ptr& failure) { setup.onError(failure); }
  /// Returns when no more text is to be expected.
  virtual Task<> lastTexts(Completion<> finished) = 0;
  virtual std::size_t mostWaiting() const = 0;

  Setup setup;
  bool stopped = false;

 private:
  std::unique_ptr<Listening> listening_;
  bool started_ = false;
};

/// For recognisers whose texts are the whole transcript.
class NativeLegacySpeechRecognition : public NativeSpeechRecognizing {
 public:
  using NativeSpeechRecognizing::NativeSpeechRecognizing;

 protected:
  void handle(const RecognisedText& heard) override;
  void fail(const std::exception_ptr& failure) override;
  Task<> lastTexts(Completion<> finished) override;
  std::size_t mostWaiting() const override { return SIZE_MAX; }

 private:
  bool finished_ = false;
};

/// For recognisers whose texts are pieces of the transcript.
class NativeAnalyzerSpeechRecognition : public NativeSpeechRecognizing {
 public:
  using NativeSpeechRecognizing::NativeSpeechRecognizing;

 protected:
  void handle(const RecognisedText& heard) override;
  Task<> lastTexts(Completion<> finished) override;
  std::size_t mostWaiting() const override { return 48; }

 private:
  NativeSpeechTranscriptRanges transcript_;
};

}  // namespace velmor
