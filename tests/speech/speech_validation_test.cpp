/*
 * Checks how the options of a speech request are read and which values are refused, mostly at the
 * edges of what is allowed. Small helpers build valid segments and turn a thrown failure into its
 * code, with an empty string for success, so accepted and refused values fit in one table.
 */
#include "speech/speech_validation.h"

#include <gtest/gtest.h>

#include <functional>

#include "speech/speech_failure.h"

using namespace velmor;
namespace Validation = NativeSpeechValidation;

namespace {

std::string repeated(const std::string& text, int times) {
  std::string all;
  while (times-- > 0) all += text;
  return all;
}

Json segment(const Json& changes = Json::object(), const std::string& id = "a") {
  Json segment = {{"id", id}, {"kind", "text"}, {"text", "Read this."}};
  segment.update(changes);
  return segment;
}

/// The code of the failure; none if all is well.
std::string failure(const std::function<void()>& read) {
  try {
    read();
    return "";
  } catch (const NativeSpeechFailure& refused) {
    return refused.code();
  }
}

Json segments(int count, const std::string& text) {
  Json all = Json::array();
  // Each segment gets its own number as id, since repeated ids are refused and would hide the
  // limit that is being tested.
  for (int i = 0; i < count; ++i) all.push_back(segment({{"text", text}}, std::to_string(i)));
  return all;
}

}  // namespace

TEST(SpeechValidation, ReadsSegments) {
  Json options = {
      {"segments",
       {{{"id", "a"}, {"kind", "heading"}, {"text", " Facts "}, {"pauseMs", 250}, {"note", 1}},
        {{"id", "b"}, {"kind", "text"}, {"text", "x"}, {"rateMultiplier", 0.5}, {"pitchMultiplier", 2}}}}};
  const auto read = Validation::segments(options);
  ASSERT_EQ(read.size(), 2U);
  // The spaces around the text are kept, and the unknown key `note` is ignored. Multipliers that
  // are left out count as 1 and a missing pause as 0.
  EXPECT_EQ(read[0].text, " Facts ");
  EXPECT_EQ(read[0].pauseMs, 250);
  EXPECT_EQ(read[0].rateMultiplier, 1);
  EXPECT_EQ(read[1].pauseMs, 0);
  EXPECT_EQ(read[1].rateMultiplier, 0.5);
  EXPECT_EQ(read[1].pitchMultiplier, 2);
}

TEST(SpeechValidation, RefusesWhatCannotBeRead) {
  const std::string invalid = "INVALID_INPUT";
  // Characters outside the basic plane count as two.
  const std::string longest = repeated("😀", 8000);
  // Text may have 16,000 UTF-16 units, which 8000 emoji fill exactly, so one more letter is
  // refused. In total, 62 × 16,000 = 992,000 units pass and 63 × 16,000 = 1,008,000 do not, with a
  // code of their own. A multiplier given as null is refused and does not fall back to the
  // default.
  const std::vector<std::pair<Json, std::string>> cases = {
      {"text", invalid},
      {Json::array(), invalid},
      {{segment(), "text"}, invalid},
      {Json::array({segment(), segment()}), invalid},
      {Json::array({segment({{"kind", "Heading"}})}), invalid},
      {Json::array({segment({{"text", " \n\t "}})}), invalid},
      {Json::array({segment({{"text", 5}})}), invalid},
      {Json::array({segment({{"text", longest}})}), ""},
      {Json::array({segment({{"text", longest + "x"}})}), invalid},
      {Json::array({segment({{"pauseMs", 5000}})}), ""},
      {Json::array({segment({{"pauseMs", 5000.5}})}), invalid},
      {Json::array({segment({{"pauseMs", -1}})}), invalid},
      {Json::array({segment({{"rateMultiplier", true}})}), invalid},
      {Json::array({segment({{"rateMultiplier", nullptr}})}), invalid},
      {Json::array({segment({{"pitchMultiplier", 2.01}})}), invalid},
      {segments(4000, "x"), ""},
      {segments(4001, "x"), invalid},
      {segments(62, longest), ""},
      {segments(63, longest), "SPEECH_TOO_LONG"}};
  for (const auto& [list, expected] : cases) {
    Json options = {{"segments", list}};
    EXPECT_EQ(failure([&] { Validation::segments(options); }), expected) << list.dump().substr(0, 200);
  }
}

TEST(SpeechValidation, KnowsLocalesAndIdentifiers) {
  const auto locale = [](const Json& value) { return Validation::locale({{"locale", value}}); };
  EXPECT_EQ(Validation::locale(Json::object()), "en-IN");
  // A value that is not a string counts as missing and gives the default, whereas an empty string
  // is refused below.
  EXPECT_EQ(locale(5), "en-IN");
  EXPECT_EQ(locale("zh_Hans_cn"), "zh-Hans-cn");
  // The parts after the language need one to eight characters, so "en-" and the nine letters of
  // "abcdefghi" fail. A line break at the end is not overlooked.
  for (const std::string wrong : {"", "e", "en-", "en-abcdefghi", "en-IN\n", "en IN"}) {
    EXPECT_EQ(failure([&] { locale(wrong); }), "INVALID_INPUT") << wrong;
  }
  // Each part is well formed with its seven letters; it is the whole, eight such parts and 66
  // characters, that is too long.
  EXPECT_EQ(failure([&] { locale("en" + repeated("-abcdefg", 8)); }), "INVALID_INPUT");

  const auto identifier = [](const std::string& value) {
    return Validation::identifier({{"id", value}}, "id");
  };
  EXPECT_EQ(identifier(" a "), " a ");
  EXPECT_EQ(identifier(repeated("x", 512)).size(), 512U);
  // Identifiers are measured in UTF-8 bytes, unlike the text of segments: 171 letters of three
  // bytes make 513, one more than the 512 allowed. Control characters and the invisible joiner are
  // refused, but the plain spaces above are kept.
  for (const auto& wrong :
       {std::string(), repeated("न", 171), std::string("a\tb"), std::string("a\u200Db")}) {
    EXPECT_EQ(failure([&] { identifier(wrong); }), "INVALID_INPUT") << wrong;
  }
}
