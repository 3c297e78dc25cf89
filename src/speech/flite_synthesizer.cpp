/*
 * Reads texts aloud with flite, one sentence at a time. read() wraps the utterances in a Reader,
 * and the loudspeaker pulls from it: each call to next() has say() turn one sentence into samples
 * and word positions. Sound is thus made piece by piece and not for the whole text beforehand. The
 * mark on the first piece of an utterance tells the listener that its turn has come. Calls into
 * flite go through say(), which lets in one thread at a time.
 */
#include "speech/flite_synthesizer.h"

#include <flite/flite.h>

#include <deque>
#include <iterator>
#include <mutex>
#include <stdexcept>
#include <utility>

#include "platform/gobject.h"
#include "speech/sayable_text.h"

extern "C" {  // The library has no header for its voices. NOLINTBEGIN(readability-identifier-naming)
cst_voice* register_cmu_us_awb(const char*);
cst_voice* register_cmu_us_rms(const char*);
cst_voice* register_cmu_us_slt(const char*);
}  // NOLINTEND(readability-identifier-naming)

namespace velmor {
namespace {

// What stands in for a text without words, so that its turn can be seen.
constexpr std::size_t kSilence = kSampleRate / 10;

// Pairs what the user may choose with the function that loads it, so a voice is added in one
// place.
struct Known {
  SpeechSynthesizer::Voice shown;
  cst_voice* (*load)(const char*);
};
const std::vector<Known>& known() {
  static const std::vector<Known> voices = {
      {{"flite.slt", "Woman, US English", "en-US", 2}, register_cmu_us_slt},
      {{"flite.rms", "Man, US English", "en-US", 2}, register_cmu_us_rms},
      {{"flite.awb", "Man, US English with a Scottish accent", "en-US", 1}, register_cmu_us_awb},
  };
  return voices;
}

cst_voice* load(const std::string& id) {
  for (const auto& [shown, loadVoice] : known()) {
    if (shown.id == id) return loadVoice(nullptr);
  }
  // Reached only with an id that is not in known().
  throw std::invalid_argument("no such voice");
}

/// Where the words lie in the sound.
std::vector<std::pair<std::size_t, std::size_t>> wordsOf(const cst_utterance* utterance) {
  const auto sample = [](const cst_item* word, const char* moment) {
    // flite gives moments in seconds; at half a second the result is half of kSampleRate.
    return static_cast<std::size_t>(flite_ffeature_float(word, moment) * kSampleRate);
  };
  std::vector<std::pair<std::size_t, std::size_t>> words;
  for (auto* word = relation_head(utt_relation(utterance, "Word")); word; word = item_next(word)) {
    // A word begins where the sound before its first one ends, and ends with the last sound of its
    // last syllable.
    words.emplace_back(sample(word, "R:SylStructure.daughter1.daughter1.R:Segment.p.end"),
                       sample(word, "R:SylStructure.daughtern.daughtern.R:Segment.end"));
  }
  // Signs that are not said have no place.
  std::erase_if(words, [](const auto& word) { return word.second <= word.first; });
  return words;
}

/// Gives the loudspeaker one sentence after another.
class Reader {
 public:
  Reader(std::string voice, std::vector<SpeechSynthesizer::Utterance> utterances)
      : voice_(std::move(voice)), utterances_(std::move(utterances)) {}

  // Say the first of two utterances has two sentences. The calls then give sentence one with mark
  // 0, sentence two without a mark but with the pause, the second utterance with mark 1, and at
  // last nothing.
  std::optional<Loudspeaker::Speech> next() {
    std::optional<std::size_t> begun;
    if (sentences_.empty()) {
      if (count_ == utterances_.size()) return std::nullopt;
      // The index is kept for the mark and the count moves on, which is why the current utterance
      // is at count_ - 1 below.
      begun = count_++;
      std::ranges::move(sayableSentences(utterances_[*begun].text), std::back_inserter(sentences_));
    }
    const auto& utterance = utterances_[count_ - 1];
    Loudspeaker::Speech speech;
    if (sentences_.empty()) {
      speech.samples.resize(kSilence);
    } else {
      speech = FliteSynthesizer::say(voice_, sentences_.front(), utterance.rate, utterance.pitch);
      sentences_.pop_front();
    }
    // Set after say(), whose result replaces the whole speech.
    speech.mark = begun;
    // The pause is added as silence behind the last sentence, where it doesn't shift the words.
    // The last utterance gets none.
    if (sentences_.empty() && count_ < utterances_.size()) {
      const auto pause = static_cast<std::size_t>(utterance.pauseAfter.count() * kSampleRate);
      speech.samples.resize(speech.samples.size() + pause);
    }
    return speech;
  }

 private:
  const std::string voice_;
  const std::vector<SpeechSynthesizer::Utterance> utterances_;
  std::size_t count_ = 0;              // Of the utterances begun.
  std::deque<std::string> sentences_;  // Still to be said of the last of them.
};

class FliteReadout : public SpeechSynthesizer::Readout {
 public:
  // The lambda owns the reader, and the listener learns only whether the end was a success, not
  // what failed.
  FliteReadout(std::shared_ptr<Reader> reader, SpeechSynthesizer::Listener listener, Clock& clock)
      : loudspeaker_([reader = std::move(reader)] { return reader->next(); },
                     {.onMark = std::move(listener.onStart),
                      .onEnd = [onEnd = std::move(listener.onEnd)](
                                   const Outcome<void>& end) { onEnd(end.succeeded()); }},
                     clock) {}

  void pause() override { loudspeaker_.pause(); }
  void resume() override { loudspeaker_.resume(); }

 private:
  Loudspeaker loudspeaker_;
};

}  // namespace

std::vector<SpeechSynthesizer::Voice> FliteSynthesizer::voices() const {
  std::vector<Voice> voices;
  for (const auto& voice : known()) voices.push_back(voice.shown);
  return voices;
}

std::unique_ptr<SpeechSynthesizer::Readout> FliteSynthesizer::read(const Voice& voice,
                                                                   std::vector<Utterance> utterances,
                                                                   Listener listener) {
  return std::make_unique<FliteReadout>(std::make_shared<Reader>(voice.id, std::move(utterances)),
                                        std::move(listener), clock_);
}

Loudspeaker::Speech FliteSynthesizer::say(const std::string& voice, const std::string& sentence, float rate,
                                          float pitch) {
  // A readout that was just stopped may still be at its last sentence.
  static std::mutex oneAtATime;
  // Also covers the loading of the voice, not just the synthesis.
  const std::lock_guard lock(oneAtATime);
  // A static is initialised once, so the library is set up by the first call alone.
  static const int ready = flite_init();
  (void)ready;
  auto* const loaded = load(voice);
  const Owned<cst_utterance, delete_utterance> utterance(new_utterance());
  utt_set_input_text(utterance.get(), sentence.c_str());
  utt_init(utterance.get(), loaded);
  // Set after utt_init(), which copies the voice's own features into the utterance and could
  // overwrite these. The stretch is the inverse of the rate: at rate 2 a sentence takes 0.5 of its
  // time. A rate of zero has no meaning here.
  flite_feat_set_float(utterance->features, "duration_stretch", 1 / rate);
  flite_feat_set_float(utterance->features, "f0_shift", pitch);
  // The speech is then empty, but the reader still adds its mark and pause, so the turn isn't
  // lost.
  if (!utt_synth(utterance.get())) return {};
  const auto* const wave = utt_wave(utterance.get());
  // The samples are copied because the wave goes away with the utterance. wordsOf() counts in
  // kSampleRate, so a voice added to known() has to produce that rate.
  return {.samples = Samples(wave->samples, wave->samples + wave->num_samples),
          .words = wordsOf(utterance.get())};
}

}  // namespace velmor
