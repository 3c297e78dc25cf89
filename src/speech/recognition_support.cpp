/*
 * Merges the languages of the recognisers into one list of choices and gets a language's model in
 * place before dictation. `choice` searches a list that `localeChoices` has just made, and
 * `prepareModel` works with the recogniser held in the choice. All three are coroutines that wait
 * for the recognisers.
 */
#include "speech/recognition_support.h"

#include <algorithm>
#include <map>
#include <utility>

#include "core/text.h"
#include "speech/speech_failure.h"
#include "speech/speech_validation.h"

namespace velmor {
namespace {

using State = NativeSpeechModelState;

// Spellings that differ only in case give one key, and so one choice.
std::string keyOf(const std::string& locale) {
  return asciiLowerCased(NativeSpeechValidation::normalizedLocale(locale));
}

/// Whether dictation can begin. Throws for a language that can never be had.
bool isInstalled(State state) {
  if (state == State::unsupported) throw NativeSpeechFailure::dictationUnavailable();
  return state == State::installed;
}

}  // namespace

Task<std::vector<NativeSpeechLocaleChoice>> NativeSpeechRecognitionSupport::localeChoices(
    const SpeechRecognisers& recognisers) {
  std::map<std::string, NativeSpeechLocaleChoice> known;
  // The order is the precedence: a language that both "dictation" and "legacy" offer goes to
  // "dictation". Recognisers with another engine name are passed over.
  for (const std::string engine : {"analyzer", "dictation", "legacy"}) {
    for (const auto& recogniser : recognisers) {
      if (recogniser->engine() != engine) continue;
      for (const auto& locale : recogniser->locales()) {
        const auto key = keyOf(locale);
        // Among analyzers the last one named counts.
        if (known.contains(key) && engine != "analyzer") continue;
        const auto state = co_await recogniser->modelState(locale);
        // The key stays free, so a later engine may still serve the language.
        if (state == State::unsupported) continue;
        known[key] = {.id = NativeSpeechValidation::normalizedLocale(locale),
                      .engine = engine,
                      .installed = engine == "legacy" || state == State::installed,
                      .recogniser = recogniser};
      }
    }
  }
  std::vector<NativeSpeechLocaleChoice> choices;
  for (auto& [key, choice] : known) choices.push_back(std::move(choice));
  std::ranges::sort(choices, {}, &NativeSpeechLocaleChoice::id);
  co_return choices;
}

Task<std::optional<NativeSpeechLocaleChoice>> NativeSpeechRecognitionSupport::choice(
    const SpeechRecognisers& recognisers, std::string locale) {
  for (auto& choice : co_await localeChoices(recognisers)) {
    if (keyOf(choice.id) == keyOf(locale)) co_return std::move(choice);
  }
  co_return std::nullopt;
}

// The choice is held by value, so its shared pointer keeps the recogniser alive through the waits.
Task<> NativeSpeechRecognitionSupport::prepareModel(NativeSpeechLocaleChoice choice, bool download,
                                                    std::function<void()> ensureCurrent) {
  auto& recogniser = *choice.recogniser;
  ensureCurrent();
  auto state = co_await recogniser.modelState(choice.id);
  ensureCurrent();
  if (isInstalled(state)) co_return;
  if (!download) throw NativeSpeechFailure::languageModelRequired();

  // `outcome` holds a failure back instead of throwing it, so that the model can be looked for
  // once more. A failed download with the model in place still succeeds.
  const auto fetched = co_await outcome(recogniser.fetchModel(choice.id));
  ensureCurrent();
  // What counts is what is there now, however the download ended.
  state = co_await recogniser.modelState(choice.id);
  ensureCurrent();
  if (isInstalled(state)) co_return;
  const auto failed = NativeSpeechFailure::languageModelDownloadFailed();
  // A download that ended well but left no model is reported as failed too.
  throw fetched.succeeded() ? failed : NativeSpeechFailure::from(fetched.failure(), failed);
}

}  // namespace velmor
