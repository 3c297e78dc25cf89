/*
 * Runs one dictation session from the request to its last text and publishes the state after each
 * step. start() picks and prepares a recogniser, asks for the microphone and opens it; then
 * results arrive through callbacks while a timer watches for silence. A session ends by finishing,
 * which waits for the last text, or by cancel() or fail(), which drop the recogniser at once. The
 * shared epoch_ decides in each case whether late work still counts.
 */
#include "speech/dictation.h"

#include <chrono>
#include <utility>

#include "core/identifiers.h"
#include "speech/recognition_support.h"
#include "speech/speech_failure.h"
#include "speech/speech_validation.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongest = 90s;
constexpr auto kLongestSilence = 12s;
constexpr auto kLongestPause = 3500ms;  // Once something was said.
constexpr auto kTick = 250ms;

}  // namespace

Task<> Dictation::start(std::string sessionId, std::string locale, SessionGuard session) {
  // Keeps the object alive across the waits below, even if its owner lets go.
  const auto self = shared_from_this();
  const auto epoch = newUuid();
  epoch_ = epoch;
  text_.clear();
  lastSpeech_.reset();
  // Built anew, so the code and message of an earlier error don't linger.
  state_ = {{"ownerId", session.authorization.ownerId},
            {"generation", session.authorization.generation},
            {"sessionId", std::move(sessionId)},
            {"text", ""},
            {"isFinal", false},
            {"phrases", Json::array()}};
  publish("transcribing");

  // The failure is caught as a value so that the page hears of it first; listening.value() then
  // throws it to the caller.
  const auto listening = co_await outcome(listen(std::move(locale), epoch, session));
  // A session that is being finished ends as such, however far its start had come.
  if (!listening.succeeded() && !isFinishing()) fail(listening.failure(), epoch, session.authorization);
  listening.value();
}

Task<> Dictation::listen(std::string locale, std::string epoch, SessionGuard session) {
  // Called again after the waits, because the program may lose the front, the sign-in may change
  // or the session may end during any of them.
  const auto ensureCurrent = [this, epoch, session] {
    const bool wanted = with_.isActive() && with_.events.isCurrent(session.authorization) && !isFinishing();
    NativeSpeechValidation::ensureCurrent(session, epoch, epoch_, wanted);
  };
  const auto choice = co_await NativeSpeechRecognitionSupport::choice(with_.recognisers, std::move(locale));
  if (!choice) throw NativeSpeechFailure::dictationUnavailable();
  ensureCurrent();
  if (!choice->isLegacy()) {
    co_await NativeSpeechRecognitionSupport::prepareModel(*choice, false, ensureCurrent);
    ensureCurrent();
  }
  const bool allowed = co_await with_.microphoneAccess();
  ensureCurrent();
  if (!allowed) throw NativeSpeechFailure::microphoneDenied();

  const auto recognizer = recognizerFor(*choice, epoch, session.authorization);
  // Stored before it starts, so that stop() can reach it while the start is still waiting.
  recognizer_ = recognizer;
  try {
    co_await recognizer->start();
    ensureCurrent();
  } catch (...) {
    recognizer->cancel();
    throw;
  }
  // Taken only now, so the time spent on preparing a model or asking for access doesn't count as
  // silence.
  started_ = with_.clock.now();
  publish("listening");
  timer_ = spawn(shared_from_this(), &Dictation::followTime);
}

std::shared_ptr<NativeSpeechRecognizing> Dictation::recognizerFor(const NativeSpeechLocaleChoice& choice,
                                                                  const std::string& epoch,
                                                                  const Authorization& authorization) {
  const bool legacy = choice.isLegacy();
  // The recogniser is owned by this object, so a strong pointer in its callbacks would keep both
  // alive in a circle.
  const std::weak_ptr<Dictation> weak = weak_from_this();
  NativeSpeechRecognizing::Setup setup{
      .choice = choice,
      .audio = with_.microphone(),
      .clock = with_.clock,
      .onResult =
          [weak, epoch, authorization, legacy](const auto& text, bool isFinal, const auto& phrases) {
            const auto self = weak.lock();
            if (!self || self->epoch_ != epoch || !self->with_.events.isCurrent(authorization)) return;
            self->handleResult(text, isFinal, phrases);
            // With the legacy recogniser a final result ends the session; with the other one
            // listening goes on.
            if (isFinal && legacy) self->beginFinish();
          },
      .onError =
          [weak, epoch, authorization](const std::exception_ptr& failure) {
            if (const auto self = weak.lock()) self->fail(failure, epoch, authorization);
          }};
  if (legacy) return std::make_shared<NativeLegacySpeechRecognition>(std::move(setup));
  return std::make_shared<NativeAnalyzerSpeechRecognition>(std::move(setup));
}

void Dictation::handleResult(const std::string& text, bool isFinal,
                             const std::vector<NativeSpeechDictationPhrase>& phrases) {
  // Only a changed text counts as speech. A first result that is empty equals the empty text_, so
  // the longer limit for silence still holds.
  if (text != text_) lastSpeech_ = with_.clock.now();
  text_ = text;
  state_["text"] = text;
  state_["isFinal"] = isFinal;
  state_["phrases"] = Json::array();
  for (const auto& phrase : phrases) {
    state_["phrases"].push_back({{"id", phrase.id}, {"text", phrase.text}, {"isFinal", phrase.isFinal}});
  }
  publish("transcribing");
}

Task<> Dictation::followTime() {
  for (;;) {
    co_await with_.clock.sleep(kTick);
    const auto now = with_.clock.now();
    // If the text last changed 10 s after the start, the first tick from 13.5 s on ends the
    // session; if nothing was said, the first from 12 s on.
    const bool silent = lastSpeech_ ? now - *lastSpeech_ >= kLongestPause : now - started_ >= kLongestSilence;
    // beginFinish() cancels the timer that runs this very task, so nothing may be awaited after
    // it.
    if (silent || now - started_ >= kLongest) co_return beginFinish();
  }
}

void Dictation::beginFinish() {
  if (isFinishing() || !epoch_) return;
  timer_.cancel();
  publish("transcribing");
  // Kept in a second place so that stop() can still cancel it while it finishes. It is null if the
  // session was still starting, and end() then has nothing to wait for.
  finishingRecognizer_ = std::exchange(recognizer_, nullptr);
  finishing_ = spawn(shared_from_this(), &Dictation::end, finishingRecognizer_, *epoch_);
}

Task<> Dictation::finish() {
  beginFinish();
  if (!finishing_) co_return;
  // A copy, because stop() resets finishing_ while this waits.
  const auto finishing = *finishing_;
  // It also ends when the session is cancelled meanwhile.
  co_await outcome([](Running<> task) -> Task<> { co_await task; }(finishing));
  co_await stopIfCancelled();
}

Task<> Dictation::end(std::shared_ptr<NativeSpeechRecognizing> recognizer, std::string epoch) {
  // The epoch stands until this returns, so the last texts still pass the check in onResult.
  if (recognizer) co_await recognizer->finish();
  // The session may have been cancelled or have failed during the wait, and then its end was
  // already dealt with.
  if (epoch_ != epoch) co_return;
  epoch_.reset();
  finishingRecognizer_.reset();
  publishEnd("ended");
}

void Dictation::cancel() {
  if (!epoch_) return;
  // stop() leaves text_ alone, so the page still gets what was heard so far.
  stop();
  publishEnd("cancelled");
}

void Dictation::fail(const std::exception_ptr& failure, const std::string& epoch,
                     const Authorization& authorization) {
  if (epoch_ != epoch) return;
  stop();
  // The recogniser is stopped in any case, but an error isn't told to a sign-in it doesn't belong
  // to.
  if (!with_.events.isCurrent(authorization)) return;
  const auto told = NativeSpeechFailure::from(failure, NativeSpeechFailure::dictationFailed());
  state_["code"] = told.code();
  state_["message"] = told.text();
  publishEnd("error");
}

void Dictation::reset() {
  stop();
  state_ = nullptr;
  text_.clear();
}

void Dictation::stop() {
  // Goes first, so a callback that comes while the recognisers are cancelled finds another epoch
  // and does nothing.
  epoch_.reset();
  timer_.cancel();
  for (auto* recognizer : {&recognizer_, &finishingRecognizer_}) {
    const auto last = std::exchange(*recognizer, nullptr);
    if (!last) continue;
    last->cancel();
    // It may be the one that calls, so it goes away later.
    post([last] {});
  }
  if (finishing_) finishing_->cancel();
  finishing_.reset();
}

void Dictation::publish(const char* status) {
  state_["status"] = status;
  with_.events.publish<DictationChanged>(state_);
}

void Dictation::publishEnd(const char* status) {
  // No more text will come, so the last one counts as final even if the recogniser never said so.
  state_["text"] = text_;
  state_["isFinal"] = true;
  publish(status);
}

}  // namespace velmor
