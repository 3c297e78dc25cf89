#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "core/clock.h"
#include "core/outcome.h"
#include "desktop/samples.h"

namespace velmor {

class SoundPipeline;

/// Speech on its way to the person's ears, through the desktop's sound server. It starts at once and is
/// silent as soon as this goes away. All methods return at once. Main loop only.
class Loudspeaker {
 public:
  struct Speech {
    Samples samples;
    /// Where each word begins and ends among the samples.
    std::vector<std::pair<std::size_t, std::size_t>> words;
    /// Reported when the first word is heard.
    std::optional<std::size_t> mark;
  };
  using OnMark = std::function<void(std::size_t mark)>;
  struct Listener {
    OnMark onMark;
    /// With a failure if the sound was lost.
    std::function<void(const Outcome<void>&)> onEnd;
  };

  /// `next` gives one piece after another and then none. It is called on another thread, a few seconds ahead
  /// of what is heard.
  Loudspeaker(std::function<std::optional<Speech>()> next, Listener listener, Clock& clock);
  ~Loudspeaker();
  Loudspeaker(const Loudspeaker&) = delete;

  /// Waits for the end of the word, so that none is lost.
  void pause();
  void resume();

 private:
  class Line;
  std::shared_ptr<OnMark> onMark_;
  std::shared_ptr<Line> line_;
  std::unique_ptr<SoundPipeline> pipeline_;
};

}  // namespace velmor
