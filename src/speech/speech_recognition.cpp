/*
 * Runs one dictation: sound goes from the microphone into a Listening, whose texts come back to
 * `handle` and on to the result callback. The two subclasses differ in how they turn texts into a
 * transcript and how long they wait for the last ones. After each wait in `start`, `stopped` is
 * read again, because a cancel may have come meanwhile.
 */
#include "speech/speech_recognition.h"

#include <chrono>
#include <utility>

#include "desktop/sound_pipeline.h"
#include "speech/speech_failure.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

NativeSpeechFailure failureOf(const SoundFailure& failure) {
  switch (failure.kind) {
    case SoundFailure::Kind::missing:
      return NativeSpeechFailure::microphoneMissing();
    case SoundFailure::Kind::silent:
      return NativeSpeechFailure::microphoneNotStarted();
    case SoundFailure::Kind::unusable:
      return NativeSpeechFailure::audioFormatUnavailable();
  }
}

}  // namespace

Task<> NativeSpeechRecognizing::start() {
  const auto report = [this](const std::exception_ptr& failure) { fail(failure); };
  listening_ = std::make_unique<Listening>(Listening::Setup{
      .open = [choice = setup.choice] { return choice.recogniser->listen(choice.id); },
      .mostWaiting = mostWaiting(),
      .onTexts =
          [this](const auto& texts) {
            // Checked for each text, so that a cancel in the middle of a batch holds back the
            // rest.
            for (const auto& heard : texts) {
              if (!stopped) handle(heard);
            }
          },
      .onDropped = [this] { fail(std::make_exception_ptr(NativeSpeechFailure::audioProcessingBusy())); },
      .onError = report});
  // The listener is awaited before the microphone opens. The local keeps what is waited on apart
  // from `listening_`, which `cancel` resets.
  const auto ready = listening_->ready();
  co_await ready.wait();
  // After a cancel `listening_` is null, and the next step would use it.
  if (stopped) throw Cancelled();
  try {
    co_await setup.audio->start(listening_->input(), report);
  } catch (const SoundFailure& failure) {
    throw failureOf(failure);
  }
  if (stopped) throw Cancelled();
  started_ = true;
}

Task<> NativeSpeechRecognizing::finish() {
  // The sound stops first, so that nothing is added after the listener is told to finish.
  setup.audio->stop();
  // A start that still waits ends with `cancel`.
  if (started_ && !stopped) co_await outcome(lastTexts(listening_->finish()));
  // Sets `stopped`, so texts that come after the wait are not reported.
  cancel();
}

void NativeSpeechRecognizing::cancel() {
  stopped = true;
  setup.audio->stop();
  listening_.reset();
}

// Each text replaces the one before, so the transcript goes out as a single phrase under a fixed
// name.
void NativeLegacySpeechRecognition::handle(const RecognisedText& heard) {
  finished_ = heard.isFinal;
  setup.onResult(heard.text, heard.isFinal, {{"legacy-task", heard.text, heard.isFinal}});
}

void NativeLegacySpeechRecognition::fail(const std::exception_ptr& failure) {
  // Some recognisers end every transcript with an error.
  if (!finished_) setup.onError(failure);
}

// Looks every 50 ms for a final text, at most 20 times, so it gives up after about a second.
Task<> NativeLegacySpeechRecognition::lastTexts(Completion<>) {
  for (int step = 0; step < 20 && !finished_ && !stopped; ++step) co_await setup.clock.sleep(50ms);
}

// A piece is merged into the earlier ones first, since the callback expects the whole text.
void NativeAnalyzerSpeechRecognition::handle(const RecognisedText& heard) {
  const auto text = transcript_.update(heard, setup.choice.id);
  setup.onResult(text, heard.isFinal, transcript_.phrases());
}

Task<> NativeAnalyzerSpeechRecognition::lastTexts(Completion<> finished) {
  // The lambda takes `last` as a parameter because the coroutine keeps its parameters, whereas a
  // capture would go with the lambda.
  co_await within(setup.clock, 2s, [](Completion<> last) -> Task<> { co_await last.wait(); }(finished));
}

}  // namespace velmor
