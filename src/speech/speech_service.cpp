/*
 * Answers the page's voice calls by checking the options, then steering one dictation and one
 * readout. `serve` ties both to a session, and a lock, a lost session or a new owner resets them.
 * Starting either activity ends the other. Methods that wait check the session again afterwards,
 * because it may have changed while they were suspended.
 */
#include "speech/speech_service.h"

#include <utility>

#include "auth/session.h"
#include "core/native_runtime.h"
#include "core/text.h"
#include "platform/sleep.h"
#include "speech/speech_failure.h"
#include "speech/speech_validation.h"

namespace velmor {

namespace Validation = NativeSpeechValidation;
namespace Support = NativeSpeechRecognitionSupport;

// `events_` is declared before the dictation and the readout because both are handed it when they
// are built.
NativeSpeechService::NativeSpeechService(const Collaborators& with)
    : recognisers_(with.recognisers),
      isActive_(with.isActive),
      events_(with.fence),
      dictation_(
          std::make_shared<Dictation>(Dictation::Collaborators{.events = events_,
                                                               .recognisers = with.recognisers,
                                                               .microphoneAccess = with.microphoneAccess,
                                                               .microphone = with.microphone,
                                                               .isActive = with.isActive,
                                                               .clock = with.clock})),
      readAloud_({.events = events_,
                  .synthesizer = with.synthesizer,
                  .applicationId = with.applicationId,
                  .isActive = with.isActive}) {
  observers_.push_back(observe<SessionLocked>([this](const auto&) { reset(); }));
  // A session change that leaves the owner current keeps dictation and readout going. A lock,
  // above, always resets.
  observers_.push_back(observe<SessionChanged>([this](const auto&) {
    if (!events_.isCurrent()) reset();
  }));
  // Only the dictation ends when the program leaves the front; a readout is not touched here.
  observers_.push_back(observe<RuntimeLifecycleChanged>([this](const auto& event) {
    if (!event.isActive) dictation_->beginFinish();
  }));
  observers_.push_back(observe<SystemWillSleep>([this](const auto&) {
    readAloud_.pause();
    // The lambda shares ownership of the dictation instead of reaching it through the service.
    spawnLasting([dictation = dictation_]() -> Task<> { co_await dictation->finish(); });
  }));
}

void NativeSpeechService::serve(const SessionGuard& session) {
  Validation::ensureCurrent(session);
  // Repeated calls from the same session stop here, otherwise each one would end the running
  // dictation or readout.
  if (events_.isCurrent(session.authorization)) return;
  // Must come before the new owner is set, since it clears the owner and nothing is published
  // without one.
  reset();
  events_.serve(session.authorization);
}

void NativeSpeechService::reset() {
  dictation_->reset();
  readAloud_.reset();
  events_.serve(std::nullopt);
}

Task<Json> NativeSpeechService::capabilities(Json options, SessionGuard session) {
  // Compared without regard to case, and underscores are already hyphens: "en_in" becomes "en-in"
  // and matches a choice "en-IN". A bare "en" does not match it.
  const auto wanted = asciiLowerCased(Validation::locale(options));
  const auto choices = co_await Support::localeChoices(recognisers_);
  // The account may have changed while the choices were gathered.
  Validation::ensureCurrent(session);
  Json locales = Json::array();
  bool supported = false;
  for (const auto& choice : choices) {
    locales.push_back({{"id", choice.id}, {"engine", choice.engine}, {"installed", choice.installed}});
    supported = supported || asciiLowerCased(choice.id) == wanted;
  }
  Json voices = Json::array();
  for (const auto& [id, name, language, quality] : readAloud_.voices()) {
    voices.push_back({{"id", id}, {"name", name}, {"language", language}, {"quality", quality}});
  }
  co_return {{"contract_version", 1},
             {"defaultLocale", "en-IN"},
             {"isActive", isActive_()},
             {"dictation", {{"supported", supported}, {"locales", locales}, {"spokenCorrectionsVersion", 1}}},
             {"voices", voices}};
}

Task<Json> NativeSpeechService::prepareDictation(Json options, SessionGuard session) {
  const auto choice = co_await Support::choice(recognisers_, Validation::locale(options));
  if (!choice) throw NativeSpeechFailure::dictationUnavailable();
  Validation::ensureCurrent(session);
  // Legacy choices have no model prepared here.
  if (!choice->isLegacy()) {
    // The check compares with the owner served now, so preparation also fails once another session
    // has taken over.
    co_await Support::prepareModel(*choice, true, [this, session] {
      if (!events_.isCurrent(session.authorization)) throw NativeSpeechFailure::accountChanged();
    });
  }
  // Asks afresh, so that the answer shows the language's state after the preparation.
  co_return co_await capabilities(std::move(options), session);
}

Task<Json> NativeSpeechService::startDictation(Json options, SessionGuard session) {
  // Both options are read before anything is stopped, so a malformed request leaves a running
  // dictation or readout alone. A request made while the program is inactive still ends them.
  const auto sessionId = Validation::identifier(options, "sessionId");
  const auto locale = Validation::locale(options);
  dictation_->cancel();
  readAloud_.stop();
  if (!isActive_()) throw NativeSpeechFailure::appInactiveForDictation();
  co_await dictation_->start(sessionId, locale, session);
  co_return {{"sessionId", sessionId}};
}

Task<Json> NativeSpeechService::finishDictation(Json options, SessionGuard session) {
  const auto sessionId = Validation::identifier(options, "sessionId");
  // A request for another dictation, such as one already replaced, must not end the present one.
  if (dictation_->isSession(sessionId)) co_await dictation_->finish();
  Validation::ensureCurrent(session);
  // Asked again because another dictation may have begun during the wait. An unknown id gets an
  // empty text and no phrases instead of an error.
  const bool known = dictation_->isSession(sessionId);
  co_return {{"sessionId", sessionId},
             {"text", known ? dictation_->state().at("text") : Json("")},
             {"phrases", known ? dictation_->state().at("phrases") : Json::array()}};
}

Task<Json> NativeSpeechService::cancelDictation(Json options, SessionGuard) {
  if (dictation_->isSession(Validation::identifier(options, "sessionId"))) dictation_->cancel();
  co_return Json::object();
}

Task<Json> NativeSpeechService::speak(Json options, SessionGuard session) {
  // Comes before the cancel, so that a dictation goes on if the request is refused with an
  // exception.
  auto request = readAloud_.request(std::move(options));
  // Copied now because the request is moved away below.
  const auto playbackId = request.playbackId;
  dictation_->cancel();
  readAloud_.speak(std::move(request), session.authorization);
  co_return {{"playbackId", playbackId}};
}

Task<Json> NativeSpeechService::pause(Json options, SessionGuard) {
  if (isPlaying(options)) readAloud_.pause();
  co_return Json::object();
}

Task<Json> NativeSpeechService::resume(Json options, SessionGuard) {
  if (isPlaying(options)) readAloud_.resume();
  co_return Json::object();
}

Task<Json> NativeSpeechService::stop(Json options, SessionGuard) {
  if (isPlaying(options)) readAloud_.stop();
  co_return Json::object();
}

// A well-formed id of another playback makes pause, resume and stop do nothing, so a late call
// cannot affect a newer readout. A missing or malformed id throws.
bool NativeSpeechService::isPlaying(const Json& options) const {
  return readAloud_.isPlayback(Validation::identifier(options, "playbackId"));
}

Task<Json> NativeSpeechService::getState(Json, SessionGuard) {
  co_return {{"dictation", dictation_->state()}, {"playback", readAloud_.state()}};
}

}  // namespace velmor
