#pragma once

#include <cstddef>
#include <exception>
#include <functional>
#include <memory>
#include <vector>

#include "core/completion.h"
#include "speech/speech_recogniser.h"

namespace velmor {

/// A recogniser at work on a thread of its own, between the microphone's thread and the main loop. What it
/// heard and why it failed are told on the main loop, and not after this has gone away.
class Listening {
 public:
  struct Setup {
    std::function<std::unique_ptr<SpeechListener>()> open;
    /// Of more blocks than this the oldest are dropped, and `onDropped` is called for each.
    std::size_t mostWaiting;
    std::function<void(const std::vector<RecognisedText>&)> onTexts;
    std::function<void()> onDropped;
    std::function<void(std::exception_ptr)> onError;
  };

  explicit Listening(Setup setup);
  ~Listening();
  Listening(const Listening&) = delete;

  /// Settles when the recogniser is ready for sound, or could not begin.
  Completion<> ready() const;
  /// Takes the sound, on any thread.
  std::function<void(Samples)> input() const;
  /// There is no more sound. The result settles after the last texts were told.
  Completion<> finish();

 private:
  struct Told;
  struct Sound;
  static void work(const std::function<std::unique_ptr<SpeechListener>()>& open, Sound& sound,
                   const std::weak_ptr<Told>& told);
  std::shared_ptr<Told> told_;
  std::shared_ptr<Sound> sound_;
};

}  // namespace velmor
