#pragma once

#include <gst/gst.h>

#include <functional>
#include <memory>
#include <string>

#include "core/clock.h"
#include "core/spawn.h"

namespace velmor {

class SoundFailure : public std::exception {
 public:
  enum class Kind {
    missing,   // no sound server, or it has no such device
    silent,    // the sound server does not answer
    unusable,  // this computer cannot handle the sound
  };
  explicit SoundFailure(Kind failed) : kind(failed) {}
  const char* what() const noexcept override { return "no sound"; }
  const Kind kind;
};

/// A pipeline of the sound library on a thread of its own, where a sound server that hangs blocks every
/// change of its state, also the last one. All methods return at once. Main loop only.
class SoundPipeline {
 public:
  using OnEnd = std::function<void(const Outcome<void>&)>;
  struct Setup {
    /// As for `gst-launch-1.0`. The last element, through which all sound passes, is named "end".
    std::string elements;
    /// Called on the pipeline's thread before it starts.
    std::function<void(GstElement* pipeline)> prepare;
    /// The sound has ended; with a failure, because the device is gone, or nothing passed for 5 seconds.
    OnEnd onEnd;
  };

  SoundPipeline(Setup setup, Clock& clock);
  /// Nothing is reported any more.
  ~SoundPipeline();
  SoundPipeline(const SoundPipeline&) = delete;

  /// Runs a step on the pipeline's thread.
  void perform(std::function<void(GstElement* pipeline)> step);
  /// Whether sound must pass: not while it is paused.
  void expectSound(bool expected);

 private:
  struct Thread;
  std::shared_ptr<OnEnd> onEnd_;
  std::shared_ptr<Thread> thread_;
  Clock& clock_;
  Held<> watch_;
};

}  // namespace velmor
