/*
 * Splits any valid UTF-8 text into sentences, checks that they hold nothing but printable ASCII,
 * and has the Flite voice say each one at the highest rate.
 */
#include "speech/sayable_text.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string_view>

#include "core/text.h"
#include "speech/flite_synthesizer.h"

using namespace velmor;

/// Says any text. The voice itself does not look where it writes.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  if (!isUtf8(text)) return 0;
  for (const auto& sentence : sayableSentences(text)) {
    // From space to tilde: a line break or a byte of a multibyte character stops the run before
    // the voice gets it.
    if (!std::ranges::all_of(sentence, [](char c) { return c >= ' ' && c <= '~'; })) std::abort();
    FliteSynthesizer::say("flite.slt", sentence, SpeechSynthesizer::kMaximumRate, 1);
  }
  return 0;
}
