/*
 * Checks the options for a readout, picks its voice and runs one readout at a time, along with its
 * entry in the desktop's media player. `request` changes nothing; `speak` takes its result, fills
 * `state_` and passes callbacks to the player and the synthesizer, which lead back into `pause`,
 * `resume`, `stop`, `begun` and `end`. These publish `state_` as a whole with a new status.
 * Whether something is being read is told by `readout_` alone.
 */
#include "speech/read_aloud.h"

#include <algorithm>
#include <utility>

#include "core/text.h"
#include "speech/speech_failure.h"

namespace velmor {
namespace {

using Voice = SpeechSynthesizer::Voice;

/// The first of the best that fit.
template <class Fits>
std::optional<Voice> best(const std::vector<Voice>& voices, Fits fits) {
  std::optional<Voice> found;
  for (const auto& voice : voices) {
    // Only a higher quality replaces what was found, so of the qualities 1, 2, 2 the second voice
    // wins.
    if (fits(voice) && (!found || voice.quality > found->quality)) found = voice;
  }
  return found;
}

std::string primaryLanguage(const std::string& locale) {
  // Both "en-GB" and "en" give "en": without a hyphen `find` returns `npos` and `substr` takes
  // everything.
  return asciiLowerCased(locale.substr(0, locale.find('-')));
}

float rateOf(double multiplier) {
  using S = SpeechSynthesizer;
  // The multiplier is a product of the segment's and the request's. With 1.5 and 2 it asks for
  // three times the default, which may lie beyond what the synthesizer's limits allow.
  return std::clamp(S::kDefaultRate * static_cast<float>(multiplier), S::kMinimumRate, S::kMaximumRate);
}

}  // namespace

// `voiceFor` chooses from this list as well, so a voice left out here cannot be had by naming its
// id.
std::vector<Voice> ReadAloud::voices() const {
  auto voices = with_.synthesizer.voices();
  // The voice of a desktop's assistant is not for others to use.
  std::erase_if(
      voices, [](const Voice& voice) { return asciiLowerCased(voice.id).find("siri") != std::string::npos; });
  return voices;
}

ReadAloud::Request ReadAloud::request(Json options) const {
  auto playbackId = NativeSpeechValidation::identifier(options, "playbackId");
  const auto locale = NativeSpeechValidation::locale(options);
  auto segments = NativeSpeechValidation::segments(options);
  const auto rate = NativeSpeechValidation::number(options, "rate", 1, 0.5, 2);
  auto sourceId = optionalText(options, "sourceId");
  // The limit counts bytes, not characters.
  if (sourceId && sourceId->size() > 2048) throw NativeSpeechFailure::invalidInput();
  const bool startsItself = optionalFlag(options, "autoplay").value_or(false);
  // Only a readout that starts by itself needs the program in front; other requests pass in the
  // background.
  if (startsItself && !with_.isActive()) throw NativeSpeechFailure::appInactiveForReadout();
  return {.playbackId = std::move(playbackId),
          .sourceId = std::move(sourceId),
          .segments = std::move(segments),
          .rate = rate,
          .voice = voiceFor(optionalText(options, "voiceId").value_or(""), locale)};
}

// A given id must be on offer: it is not replaced by another voice, and the locale is not compared
// with it. Without an id, a voice of the very locale wins over a better one that shares only the
// language. For en-IN, with only en-GB of quality 1 and en-US of quality 2 on offer, it is en-US.
Voice ReadAloud::voiceFor(const std::string& id, const std::string& locale) const {
  const auto offered = voices();
  const auto is = [&](const Voice& voice) { return voice.id == id; };
  const auto speaks = [&](const Voice& voice) {
    return asciiLowerCased(voice.language) == asciiLowerCased(locale);
  };
  const auto speaksAlike = [&](const Voice& voice) {
    return primaryLanguage(voice.language) == primaryLanguage(locale);
  };
  if (!id.empty()) {
    if (auto chosen = best(offered, is)) return *std::move(chosen);
    throw NativeSpeechFailure::voiceNotOffered();
  }
  if (auto found = best(offered, speaks)) return *std::move(found);
  if (auto found = best(offered, speaksAlike)) return *std::move(found);
  throw NativeSpeechFailure::voiceUnavailable();
}

void ReadAloud::speak(Request request, const NativeAuthSessionFence::Authorization& authorization) {
  // This must come before `state_` is replaced, because it publishes "stopped" under the old
  // `playbackId`.
  stop();
  // A whole new object, so that the segment and source of the former readout do not linger in it.
  state_ = {{"ownerId", authorization.ownerId},
            {"generation", authorization.generation},
            {"playbackId", std::move(request.playbackId)}};
  if (request.sourceId) state_["sourceId"] = *std::move(request.sourceId);

  player_ = std::make_unique<MediaPlayer>(MediaPlayer::Setup{.applicationId = with_.applicationId,
                                                             .title = "Velmor.Law research readout",
                                                             .rate = request.rate,
                                                             .onPlay = [this] { resume(); },
                                                             .onPause = [this] { pause(); },
                                                             .onStop = [this] { stop(); }});
  segmentIds_.clear();
  std::vector<SpeechSynthesizer::Utterance> utterances;
  for (auto& segment : request.segments) {
    // Ids and utterances are filled in the same order, because `begun` gets only an index and
    // looks the id up by it.
    segmentIds_.push_back(std::move(segment.id));
    utterances.push_back({.text = std::move(segment.text),
                          .rate = rateOf(segment.rateMultiplier * request.rate),
                          .pitch = static_cast<float>(segment.pitchMultiplier),
                          .pauseAfter = std::chrono::duration<double, std::milli>(segment.pauseMs)});
  }
  // `end` leaves the flag as it was. After a readout stopped during a pause, `begun` would
  // otherwise report the new one as paused.
  paused_ = false;
  readout_ =
      with_.synthesizer.read(request.voice, std::move(utterances),
                             {.onStart = [this](std::size_t index) { begun(index); },
                              .onEnd = [this](bool complete) { end(complete ? "complete" : "stopped"); }});
  publish("speaking");
}

void ReadAloud::begun(std::size_t index) {
  state_["segmentId"] = segmentIds_.at(index);
  state_["segmentIndex"] = index;
  publish(paused_ ? "paused" : "speaking");
}

void ReadAloud::pause() {
  // A repeated press changes nothing and publishes nothing.
  if (!readout_ || paused_ || !with_.events.isCurrent()) return;
  readout_->pause();
  setPaused(true);
}

void ReadAloud::resume() {
  if (!readout_ || !paused_ || !with_.events.isCurrent()) return;
  readout_->resume();
  setPaused(false);
}

void ReadAloud::setPaused(bool paused) {
  paused_ = paused;
  // The callers have checked `readout_`, and while that is set there is a player.
  player_->setPlaying(!paused);
  publish(paused ? "paused" : "speaking");
}

void ReadAloud::stop() {
  // When nothing is being read, nobody is told, so a second stop is silent.
  if (readout_) end("stopped");
}

void ReadAloud::end(const char* status) {
  // `state_` outlives the readout, so `isPlayback` still knows the one that ended.
  readout_.reset();
  player_.reset();
  publish(status);
}

void ReadAloud::reset() {
  readout_.reset();
  player_.reset();
  state_ = nullptr;
}

void ReadAloud::publish(const char* status) {
  state_["status"] = status;
  with_.events.publish<PlaybackChanged>(state_);
}

}  // namespace velmor
