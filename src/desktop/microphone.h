#pragma once

#include <exception>
#include <functional>
#include <memory>

#include "core/clock.h"
#include "core/completion.h"
#include "core/task.h"
#include "desktop/samples.h"

namespace velmor {

/// What a dictation hears. Main loop only.
class NativeSpeechAudioInput {
 public:
  /// Takes 1,024 samples at a time on a thread of the microphone's, and must not wait.
  using Consumer = std::function<void(Samples)>;

  virtual ~NativeSpeechAudioInput() = default;
  /// Returns once there is sound. Throws `SoundFailure`, or `Cancelled` after `stop`. A failure that comes
  /// later goes to `onLost`.
  virtual Task<> start(Consumer consumer, std::function<void(std::exception_ptr)> onLost) = 0;
  /// The consumer is not called any more. Callable at any time.
  virtual void stop() = 0;
};

class NativeSpeechAudioFeed;
class SoundPipeline;

/// The microphone that the desktop has chosen, by way of its sound server.
class Microphone : public NativeSpeechAudioInput {
 public:
  explicit Microphone(Clock& clock);
  ~Microphone() override;

  Task<> start(Consumer consumer, std::function<void(std::exception_ptr)> onLost) override;
  void stop() override;

  /// Whether the desktop's privacy settings let programs listen.
  static Task<bool> isAllowed();

 private:
  Clock& clock_;
  std::shared_ptr<NativeSpeechAudioFeed> feed_;
  std::unique_ptr<SoundPipeline> pipeline_;
  Completion<> started_;
};

}  // namespace velmor
