#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "speech/speech_page.h"
#include "speech/speech_service.h"
#include "support/loop.h"
#include "support/played_clock.h"

namespace velmor::test {

/// The moments at which a dictation waits for others, in order.
enum class Wait { none, languages, model, access, recogniser, microphone, sound, lastText };

/// Holds up whoever comes to one of these moments.
class Stage {
 public:
  explicit Stage(Wait heldAt) : heldAt_(heldAt) {}

  // Stays true after the release, so it tells that the moment was reached, not that somebody still
  // waits.
  bool isHeld() const { return isHeld_; }
  void release() {
    // The lock keeps a thread from missing the notice between its look at heldAt_ and its sleep.
    // Waiting coroutines are let go by the completion instead.
    const std::lock_guard lock(mutex_);
    heldAt_ = Wait::none;
    changed_.notify_all();
    released_.resolve();
  }

  // For coroutines: suspends the caller and leaves the loop free to run the test.
  Task<> pass(Wait wait) {
    if (heldAt_ != wait) co_return;
    isHeld_ = true;
    const auto released = released_;
    co_await released.wait();
  }
  // For recogniser threads: blocks the caller until the release. On the loop's own thread it would
  // stop the test that has to release it.
  void passOnThread(Wait wait) {
    std::unique_lock lock(mutex_);
    if (heldAt_ == wait) isHeld_ = true;
    changed_.wait(lock, [&] { return heldAt_ != wait; });
  }

  std::vector<RecognisedText> take() {
    const std::lock_guard lock(mutex_);
    // Empties the list, so a text is heard once, and later blocks of sound bring nothing until the
    // test says more.
    return std::exchange(heard_, {});
  }
  void say(RecognisedText text) {
    const std::lock_guard lock(mutex_);
    heard_.push_back(std::move(text));
  }

  /// How many were loaded.
  std::atomic<int> recognisers = 0;

 private:
  // Atomic because pass() reads it without the lock.
  std::atomic<Wait> heldAt_;
  std::atomic<bool> isHeld_ = false;
  std::mutex mutex_;
  std::condition_variable changed_;
  Completion<> released_;
  std::vector<RecognisedText> heard_;
};

/// Hears what the test says.
class PlayedRecogniser : public SpeechRecogniser {
 public:
  PlayedRecogniser(std::string engine, std::shared_ptr<Stage> stage)
      : engine_(std::move(engine)), stage_(std::move(stage)) {}

  std::string engine() const override { return engine_; }
  std::vector<std::string> locales() const override { return {"en-IN"}; }
  Task<NativeSpeechModelState> modelState(std::string) const override {
    // The first question counts as the one about languages and later ones as about the model,
    // which is how the two moments are told apart.
    const auto wait = asked_++ == 0 ? Wait::languages : Wait::model;
    co_await stage_->pass(wait);
    co_return NativeSpeechModelState::installed;
  }
  Task<> fetchModel(std::string) override { co_return; }
  std::unique_ptr<SpeechListener> listen(const std::string&) const override {
    // Counted before the hold, so a load that is still held is included.
    ++stage_->recognisers;
    stage_->passOnThread(Wait::recogniser);
    return std::make_unique<Listener>(stage_);
  }

 private:
  class Listener : public SpeechListener {
   public:
    explicit Listener(std::shared_ptr<Stage> stage) : stage_(std::move(stage)) {}
    // The samples don't matter; a block is merely the occasion to hand over what the test has
    // said.
    std::vector<RecognisedText> hear(const Samples&) override {
      stage_->passOnThread(Wait::sound);
      return stage_->take();
    }
    std::vector<RecognisedText> finish() override {
      stage_->passOnThread(Wait::lastText);
      return stage_->take();
    }

   private:
    std::shared_ptr<Stage> stage_;
  };

  const std::string engine_;
  const std::shared_ptr<Stage> stage_;
  mutable int asked_ = 0;
};

/// What the microphones of a test have in common.
struct PlayedSound {
  std::shared_ptr<Stage> stage;
  // How many are open now, while openings counts those ever opened and doesn't go down.
  int open = 0;
  int openings = 0;
  // Set by the microphone opened last and kept after it stops, so it is empty until one has
  // opened.
  NativeSpeechAudioInput::Consumer consumer;
  std::function<void(std::exception_ptr)> onLost;
};

class PlayedMicrophone : public NativeSpeechAudioInput {
 public:
  explicit PlayedMicrophone(PlayedSound& sound) : sound_(sound) {}
  ~PlayedMicrophone() override { stop(); }

  Task<> start(Consumer consumer, std::function<void(std::exception_ptr)> onLost) override {
    // A task of its own, so that stop() can cancel the opening while start() is still waiting for
    // it.
    opening_ = spawn([stage = sound_.stage]() -> Task<> { co_await stage->pass(Wait::microphone); });
    // A copy that stays with this coroutine, as the microphone may be destroyed during the wait.
    const auto opening = opening_;
    co_await opening;
    // Must come before the members are touched: a microphone stopped in the meantime may be gone,
    // and must not count as opened.
    if (opening.cancelled()) throw Cancelled();
    isOpen_ = true;
    ++sound_.open;
    ++sound_.openings;
    sound_.consumer = std::move(consumer);
    sound_.onLost = std::move(onLost);
  }
  void stop() override {
    opening_.cancel();
    // Counts down once, although the destructor calls stop() again, and not at all if the opening
    // was never completed.
    if (std::exchange(isOpen_, false)) --sound_.open;
  }

 private:
  PlayedSound& sound_;
  Running<> opening_;
  bool isOpen_ = false;
};

/// Reads nothing, and notes what it was asked for.
class PlayedVoice : public SpeechSynthesizer {
 public:
  std::vector<Voice> voices() const override { return offered; }
  std::unique_ptr<Readout> read(const Voice& voice, std::vector<Utterance> utterances,
                                Listener listener) override {
    chosen = voice.id;
    asked = std::move(utterances);
    // Nothing is played, so progress is reported only if a test calls this listener.
    tell = std::move(listener);
    return std::make_unique<Played>();
  }

  std::vector<Voice> offered = {{"clara", "Clara", "en-US", 1}};
  std::string chosen;
  std::vector<Utterance> asked;
  Listener tell;

 private:
  class Played : public Readout {
   public:
    void pause() override {}
    void resume() override {}
  };
};

/// The speech service with all around it played.
class PlayedSpeech : public SpeechPage {
 public:
  explicit PlayedSpeech(const std::string& engine = "dictation", Wait heldAt = Wait::none)
      : stage(std::make_shared<Stage>(heldAt)),
        recognisers{std::make_shared<PlayedRecogniser>(engine, stage)} {}
  ~PlayedSpeech() {
    // Comes first, so that no thread is left held when the service is taken down. The loop then
    // runs once more while the other members still exist.
    stage->release();
    service.reset();
    runReady();
  }

  Running<Json> call(Method method, const Json& options = Json::object()) {
    return SpeechPage::call(service, method, options);
  }
  Running<Json> start(const std::string& id = "s") {
    return call(&Voice::startDictation, {{"sessionId", id}});
  }
  Running<Json> finish() { return call(&Voice::finishDictation, {{"sessionId", "s"}}); }

  /// The recogniser hears it between these seconds.
  void hear(const std::string& text, bool isFinal, int from = 0, int to = 1) {
    // The wait below ends with a new revision, so the dictation must be listening and the text
    // must lead to an event.
    const auto before = dictation["revision"];
    // Queued before the sound is sent, because the listener looks for texts when a block arrives.
    // From 2 to 3 gives a start of 2/1 and a duration of 1/1.
    stage->say({.text = text, .isFinal = isFinal, .start = {from, 1}, .duration = {to - from, 1}});
    sound.consumer(Samples(1024));
    runUntil([&] { return dictation["revision"] != before; });
  }
  /// In the steps in which a dictation looks at the time.
  void turn(Clock::Duration time) {
    // Running the loop between steps lets the service react at each of them; 12 s are 48 steps.
    // Other times are rounded up, so 300 ms would turn the clock by 500 ms.
    for (constexpr auto kStep = std::chrono::milliseconds(250); time > Clock::Duration::zero();
         time -= kStep) {
      clock.turn(kStep);
      runReady();
    }
  }

  // The order of these members matters: the sound is built from the stage, and the service, which
  // uses the rest, comes last.
  const std::shared_ptr<Stage> stage;
  PlayedSound sound{.stage = stage};
  SpeechRecognisers recognisers;
  PlayedVoice voice;
  PlayedClock clock;
  bool active = true;
  bool allowed = true;
  // The callbacks read active and allowed when they are asked, so a test can change either during
  // a dictation.
  NativeSpeechService service{{.fence = fence,
                               .recognisers = recognisers,
                               .microphoneAccess = [this]() -> Task<bool> {
                                 co_await stage->pass(Wait::access);
                                 co_return allowed;
                               },
                               .microphone = [this] { return std::make_unique<PlayedMicrophone>(sound); },
                               .synthesizer = voice,
                               .applicationId = "law.velmor.test",
                               .isActive = [this] { return active; },
                               .clock = clock}};
};

}  // namespace velmor::test
