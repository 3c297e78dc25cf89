/*
 * Turns blocks of samples into partial and final texts with a PocketSphinx decoder and the US
 * English model on disk. `listen` makes a listener, whose constructor filters the dictionary,
 * loads the decoder and opens the first utterance. `hear` feeds the decoder and ends the utterance
 * when speech gives way to silence. `finish` does that ending, for `hear` as for its caller, and
 * opens the next utterance, so a listener goes on from sentence to sentence.
 */
#include "speech/pocketsphinx_recogniser.h"

#include <pocketsphinx.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <system_error>
#include <utility>

#include "platform/gobject.h"

namespace velmor {
namespace {

const std::filesystem::path kModel = VELMOR_POCKETSPHINX_MODELS "/en-us";

/// It hears these words in harmless sentences.
bool isObscene(std::string_view word) {
  // Only the beginning is compared, so endings added to these words are covered too, while a word
  // that has one of them in its middle stays.
  constexpr auto kBeginnings = std::to_array<std::string_view>(
      {"arsehole", "asshole", "bitch", "bullshit",       "cocksuck",   "cunt",   "dickhead",
       "dipshit",  "faggot",  "fuck",  "horseshit",      "motherfuck", "nigger", "piss",
       "pussy",    "shit",    "slut",  "son-of-a-bitch", "twat",       "wank"});
  return std::ranges::any_of(kBeginnings, [&](std::string_view each) { return word.starts_with(each); });
}

/// The model's dictionary without them, in memory, because the library reads it from a file.
class Dictionary {
 public:
  Dictionary() : file_(memfd_create("dictionary", MFD_CLOEXEC)) {
    std::ofstream words(path());
    std::ifstream all(kModel / "cmudict-en-us.dict");
    // The word stands first in a dictionary line, so the line can be tested whole.
    for (std::string line; std::getline(all, line);) {
      if (!isObscene(line)) words << line << '\n';
    }
    // A model file that cannot be opened fails without reaching its end, so it ends here too and
    // not in an empty dictionary.
    if (!words.flush() || !all.eof()) throw std::system_error(errno, std::generic_category(), "dictionary");
  }
  ~Dictionary() { ::close(file_); }
  Dictionary(const Dictionary&) = delete;

  // Each opening of this path starts reading at the beginning. It works only while the descriptor
  // is open, so the object must outlive `ps_init`.
  std::string path() const { return "/proc/self/fd/" + std::to_string(file_); }

 private:
  int file_;
};

class PocketsphinxListener : public SpeechListener {
 public:
  PocketsphinxListener() {
    const Dictionary dictionary;
    const Owned<cmd_ln_t, cmd_ln_free_r> settings(
        cmd_ln_init(nullptr, ps_args(), TRUE, "-hmm", (kModel / "en-us").c_str(), "-lm",
                    (kModel / "en-us.lm.bin").c_str(), "-dict", dictionary.path().c_str(),
                    // A second search takes a second at the end of a long sentence and hears no better.
                    "-fwdflat", "no", "-logfn", "/dev/null", nullptr));
    decoder_.reset(ps_init(settings.get()));
    if (!decoder_ || ps_start_stream(decoder_.get()) < 0 || ps_start_utt(decoder_.get()) < 0) {
      throw std::runtime_error("the recogniser does not start");
    }
  }

  std::vector<RecognisedText> hear(const Samples& samples) override {
    ps_process_raw(decoder_.get(), samples.data(), samples.size(), FALSE, FALSE);
    heard_ += static_cast<std::int64_t>(samples.size());
    const bool speaks = ps_get_in_speech(decoder_.get()) != 0;
    // The text that ends a sentence comes from `finish`, not from the comparison below.
    if (std::exchange(speaks_, speaks) && !speaks) return finish();
    // In silence the start moves along. With blocks of 1600 samples and speech noticed in the
    // third, it stays at 3200; silence in the tenth gives a duration of 16000 - 3200 = 12800.
    if (!speaks) start_ = heard_;
    const auto text = this->text();
    if (text == text_) return {};
    text_ = text;
    return {piece(false)};
  }

  std::vector<RecognisedText> finish() override {
    ps_end_utt(decoder_.get());
    const auto before = std::exchange(text_, text());
    std::vector<RecognisedText> last;
    // The last search may leave nothing of a text already told. An empty final piece then takes
    // its place.
    if (!before.empty() || !text_.empty()) last.push_back(piece(true));
    start_ = heard_;
    text_.clear();
    ps_start_utt(decoder_.get());
    return last;
  }

 private:
  std::string text() const {
    const char* const text = ps_get_hyp(decoder_.get(), nullptr);
    return text ? text : "";
  }
  /// It keeps its start while it grows.
  RecognisedText piece(bool isFinal) const {
    return {.text = text_,
            .isFinal = isFinal,
            .start = {start_, kSampleRate},
            .duration = {heard_ - start_, kSampleRate}};
  }

  Owned<ps_decoder_t, ps_free> decoder_;
  std::int64_t heard_ = 0;
  std::int64_t start_ = 0;  // Of the present sentence.
  bool speaks_ = false;
  std::string text_;
};

}  // namespace

Task<NativeSpeechModelState> PocketsphinxRecogniser::modelState(std::string) const {
  std::error_code ignored;
  // An error while looking counts as a missing model. There is no state between the two, so
  // `prepareModel` throws for a missing model before it would fetch one.
  co_return std::filesystem::exists(kModel / "en-us.lm.bin", ignored) ? NativeSpeechModelState::installed
                                                                      : NativeSpeechModelState::unsupported;
}

std::unique_ptr<SpeechListener> PocketsphinxRecogniser::listen(const std::string&) const {
  return std::make_unique<PocketsphinxListener>();
}

}  // namespace velmor
