/*
 * Merges stretches of recognised speech into one transcript. `update` turns each stretch into an
 * interval in seconds, removes the held pieces it overlaps and inserts it by its start, so
 * `pieces_` stays sorted and without overlaps. `text` and `phrases` rely on that order and simply
 * walk the list.
 */
#include "speech/transcript_ranges.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <string_view>

#include "core/text.h"
#include "speech/speech_validation.h"

namespace velmor {
namespace {

// In seconds. With no length at all, a second text for the same instant would fail the strict
// comparisons in `overlaps` and be added beside the first instead of replacing it.
constexpr double kShortest = 0.0001;

bool isWrittenWithoutSpaces(const std::string& locale) {
  const auto normalized = asciiLowerCased(NativeSpeechValidation::normalizedLocale(locale));
  // The first part that is not empty decides, so "zh-Hant-TW" is judged by "zh".
  for (const auto part : split(normalized, '-')) {
    if (!part.empty()) return part == "zh" || part == "ja" || part == "ko";
  }
  return false;
}

bool beginsWithPunctuation(std::string_view text) {
  constexpr auto kMarks = std::to_array<std::string_view>(
      {".", ",", ";", ":", "!", "?", ")", "]", "}", "，", "。", "！", "？", "；", "："});
  return std::ranges::any_of(kMarks, [&](std::string_view mark) { return text.starts_with(mark); });
}

}  // namespace

std::optional<std::string> NativeSpeechTranscriptRanges::pieceIdentifier(const SpeechTime& start) {
  if (start.timescale <= 0) return std::nullopt;
  // The timescale is above zero here, so the divisor is too. 1200/600 and 2/1 both become 2/1, and
  // 0/600 becomes 0/1.
  const auto divisor = std::gcd(start.value, std::int64_t{start.timescale});
  return "range:" + std::to_string(start.epoch) + ":" + std::to_string(start.value / divisor) + "/" +
         std::to_string(start.timescale / divisor);
}

std::string NativeSpeechTranscriptRanges::update(const RecognisedText& heard, const std::string& locale) {
  const auto id = pieceIdentifier(heard.start);
  if (!id || heard.duration.timescale <= 0) return text(locale);
  const double start = heard.start.seconds();
  const double end = start + std::max(heard.duration.seconds(), kShortest);
  // Pieces that merely touch, such as 0 to 1 and 1 to 2, both stay.
  const auto overlaps = [&](const Piece& piece) { return end > piece.start && piece.end > start; };
  const auto isKept = [&](const Piece& piece) { return piece.isFinal && overlaps(piece); };
  // This has to come before the removal below. The provisional text is dropped whole, even where
  // it reaches beyond the final piece.
  if (!heard.isFinal && std::ranges::any_of(pieces_, isKept)) return text(locale);

  std::erase_if(pieces_, overlaps);
  const auto next = std::ranges::upper_bound(pieces_, start, {}, &Piece::start);
  pieces_.insert(next, {*id, start, end, heard.text, heard.isFinal});
  return text(locale);
}

std::string NativeSpeechTranscriptRanges::text(const std::string& locale) const {
  const bool withoutSpaces = isWrittenWithoutSpaces(locale);
  std::string all;
  for (const auto& piece : pieces_) {
    const auto part = trimmed(piece.text);
    if (part.empty()) continue;
    if (!all.empty() && !withoutSpaces && !beginsWithPunctuation(part)) all += ' ';
    all += part;
  }
  return all;
}

std::vector<NativeSpeechDictationPhrase> NativeSpeechTranscriptRanges::phrases() const {
  std::vector<NativeSpeechDictationPhrase> phrases;
  for (const auto& [id, start, end, text, isFinal] : pieces_) phrases.push_back({id, text, isFinal});
  return phrases;
}

}  // namespace velmor
