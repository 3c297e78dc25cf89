#include "speech/listening.h"

#include <malloc.h>

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

namespace velmor {

struct Listening::Told {
  Setup setup;
  Completion<> ready, finished;
};

/// The blocks that wait for the recogniser.
struct Listening::Sound {
  /// Whether there was room.
  bool add(Samples block, std::size_t most) {
    const std::lock_guard lock(mutex);
    if (ended) return true;
    waiting.push_back(std::move(block));
    wake.notify_one();
    if (waiting.size() <= most) return true;
    waiting.pop_front();
    return false;
  }
  /// None once all was taken and no more comes.
  std::optional<Samples> next() {
    std::unique_lock lock(mutex);
    wake.wait(lock, [this] { return ended || !waiting.empty(); });
    if (waiting.empty()) return std::nullopt;
    auto block = std::move(waiting.front());
    waiting.pop_front();
    return block;
  }
  void end(bool forget) {
    const std::lock_guard lock(mutex);
    ended = true;
    if (forget) waiting.clear();
    wake.notify_one();
  }

  std::mutex mutex;
  std::condition_variable wake;
  std::deque<Samples> waiting;
  bool ended = false;
};

namespace {

/// Runs a step on the main loop unless nobody listens any more.
template <class Told, class Step>
void tell(const std::weak_ptr<Told>& told, Step step) {
  post([told, step = std::move(step)] {
    if (const auto listening = told.lock()) step(*listening);
  });
}

/// None if nobody listens any more. A recogniser takes more memory than all the rest of the program, and does
/// not look up while it loads, so those of starts that were cancelled meanwhile must not load side by side.
template <class Told>
std::unique_ptr<SpeechListener> load(const std::function<std::unique_ptr<SpeechListener>()>& open,
                                     const std::weak_ptr<Told>& told) {
  static std::mutex oneAtATime;
  const std::lock_guard lock(oneAtATime);
  return told.expired() ? nullptr : open();
}

}  // namespace

Listening::Listening(Setup setup)
    : told_(std::make_shared<Told>(std::move(setup))), sound_(std::make_shared<Sound>()) {
  // Not waited for at the end: a recogniser looks up from its work only after each block.
  std::thread([open = told_->setup.open, sound = sound_, told = std::weak_ptr(told_)] {
    work(open, *sound, told);
  }).detach();
}

Listening::~Listening() {
  sound_->end(true);
  told_->ready.fail(Cancelled());
  told_->finished.resolve();
}

void Listening::work(const std::function<std::unique_ptr<SpeechListener>()>& open, Sound& sound,
                     const std::weak_ptr<Told>& told) {
  const auto tellTexts = [&](std::vector<RecognisedText> texts) {
    if (texts.empty()) return;
    tell(told, [texts = std::move(texts)](const Told& to) { to.setup.onTexts(texts); });
  };
  try {
    const auto listener = load(open, told);
    if (!listener) return;
    tell(told, [](const Told& to) { to.ready.resolve(); });
    while (const auto block = sound.next()) tellTexts(listener->hear(*block));
    if (!told.expired()) tellTexts(listener->finish());
  } catch (...) {
    tell(told, [failure = std::current_exception()](const Told& to) {
      if (!to.ready.fail(failure)) to.setup.onError(failure);
    });
  }
  tell(told, [](const Told& to) { to.finished.resolve(); });
  // The allocator would keep for ever what a recogniser took: more than all the rest of the program.
  ::malloc_trim(0);
}

Completion<> Listening::ready() const { return told_->ready; }

std::function<void(Samples)> Listening::input() const {
  return [sound = sound_, told = std::weak_ptr(told_), most = told_->setup.mostWaiting](Samples block) {
    if (!sound->add(std::move(block), most)) tell(told, [](const Told& to) { to.setup.onDropped(); });
  };
}

Completion<> Listening::finish() {
  sound_->end(false);
  return told_->finished;
}

}  // namespace velmor
