#include "speech/transcript_ranges.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace velmor;

namespace {

RecognisedText piece(double start, double end, const std::string& text, bool isFinal = false) {
  const auto time = [](double seconds) { return SpeechTime{std::llround(seconds * 10000), 10000}; };
  return {text, isFinal, time(start), time(end - start)};
}

/// The transcript after all these texts.
std::string transcript(const std::vector<RecognisedText>& heard, const std::string& locale = "en-IN") {
  NativeSpeechTranscriptRanges ranges;
  for (const auto& each : heard) ranges.update(each, locale);
  return ranges.text(locale);
}

}  // namespace

TEST(TranscriptRanges, ReplaceWhatIsNotFinal) {
  EXPECT_EQ(transcript({piece(0, 1, "hello"), piece(0, 1.6, "hello world")}), "hello world");
  EXPECT_EQ(transcript({piece(0, 1.6, "Hello world.", true), piece(1.2, 2, "or")}), "Hello world.");
  EXPECT_EQ(transcript({piece(0, 1, "Hello.", true), piece(1, 2, "how are you")}), "Hello. how are you");
  EXPECT_EQ(transcript({piece(0, 1, "a", true), piece(1, 2, "b", true), piece(0.5, 1.5, "c", true)}), "c");
  EXPECT_EQ(transcript({piece(2, 3, "then"), piece(0, 1, "first")}), "first then");
  EXPECT_EQ(transcript({piece(2, 2, "x"), piece(2.0001, 3, "y")}), "x y") << "a moment is not nothing";
  EXPECT_EQ(transcript({{.text = "no time"}}), "");
}

TEST(TranscriptRanges, JoinAsTheLanguageIsWritten) {
  const std::vector<RecognisedText> heard = {piece(0, 1, " one "), piece(1, 2, "  "), piece(2, 3, ", two"),
                                             piece(3, 4, "三")};
  EXPECT_EQ(transcript(heard), "one, two 三");
  for (const std::string locale : {"ja-JP", "zh_Hans_CN", "KO"})
    EXPECT_EQ(transcript(heard, locale), "one, two三");
  EXPECT_EQ(transcript({piece(0, 1, "好"), piece(1, 2, "。")}), "好。");
}

TEST(TranscriptRanges, NamePhrasesByTheirStart) {
  const auto id = [](SpeechTime start) { return NativeSpeechTranscriptRanges::pieceIdentifier(start); };
  EXPECT_EQ(id({3000, 1000}), "range:0:3/1");
  EXPECT_EQ(id({48000, 16000}), "range:0:3/1");
  EXPECT_EQ(id({-3, 2, 1}), "range:1:-3/2");
  EXPECT_EQ(id({0, 600}), "range:0:0/1");
  EXPECT_EQ(id({1, 0}), std::nullopt);

  NativeSpeechTranscriptRanges ranges;
  ranges.update(piece(0.5, 1, " hello "), "en");
  const auto phrases = ranges.phrases();
  ASSERT_EQ(phrases.size(), 1U);
  EXPECT_EQ(phrases[0].id, "range:0:1/2");
  EXPECT_EQ(phrases[0].text, " hello ");
  EXPECT_FALSE(phrases[0].isFinal);
}
