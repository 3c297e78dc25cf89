#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace velmor {

/// Reads texts aloud, one after another. Main loop only.
class SpeechSynthesizer {
 public:
  struct Voice {
    std::string id;
    std::string name;
    std::string language;
    int quality = 0;  // The higher the better.
  };
  struct Utterance {
    std::string text;
    /// How many times as fast and as high as the voice speaks by itself.
    float rate = 1;
    float pitch = 1;
    std::chrono::duration<double> pauseAfter{};
  };
  struct Listener {
    /// The utterance with this index is heard from now on.
    std::function<void(std::size_t)> onStart;
    /// All was heard, or else the sound was lost.
    std::function<void(bool complete)> onEnd;
  };

  static constexpr float kMinimumRate = 0.25F;
  static constexpr float kDefaultRate = 1;
  static constexpr float kMaximumRate = 4;

  /// What is being read. It is silent, and tells nothing more, as soon as this goes away.
  class Readout {
   public:
    virtual ~Readout() = default;
    virtual void pause() = 0;
    virtual void resume() = 0;
  };

  virtual ~SpeechSynthesizer() = default;
  virtual std::vector<Voice> voices() const = 0;
  virtual std::unique_ptr<Readout> read(const Voice& voice, std::vector<Utterance> utterances,
                                        Listener listener) = 0;
};

}  // namespace velmor
