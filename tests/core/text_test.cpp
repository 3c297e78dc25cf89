/*
 * Checks the text helpers that work on UTF-8 by what readers see and not by bytes: counting,
 * cutting, trimming, folding case and composing accents. It also covers strict validation, of
 * whole patterns, of the encoding itself and of identifiers.
 */
#include "core/text.h"

#include <gtest/gtest.h>

#include "core/identifiers.h"

using namespace velmor;

TEST(Text, CountsCharactersAsPeopleDo) {
  // A character is a grapheme cluster: the family emoji is five code points joined into one, and a
  // letter with a separate accent counts once.
  const std::pair<const char*, std::size_t> cases[] = {{"", 0},
                                                       {"abc", 3},
                                                       {"\r\n", 1},
                                                       {"e\u0301", 1},
                                                       {"\U0001F468\u200D\U0001F469\u200D\U0001F467", 1},
                                                       {"\u20B9 5", 3}};
  for (const auto& [text, count] : cases) EXPECT_EQ(characterCount(text), count) << text;
}

TEST(Text, SeesControlCharactersThatPeopleDoNot) {
  using namespace std::string_view_literals;
  // The sv suffix keeps the length, so "a\0b" is tested with all three bytes.
  for (const auto text :
       {"a\n"sv, "\t"sv, "a\0b"sv, "\x7F"sv, "\u0085"sv, "\u200B"sv, "\u200F"sv, "\uFEFF"sv}) {
    EXPECT_TRUE(containsControlCharacters(text));
  }
  for (const auto text : {""sv, "a b"sv, "\u00A0\u0928\u092E\u0938\u094D\u0924\u0947"sv}) {
    EXPECT_FALSE(containsControlCharacters(text)) << text;
  }
}

TEST(Text, ComposesFoldsAndTrims) {
  EXPECT_FALSE(isComposed("e\u0301"));
  EXPECT_TRUE(isComposed("\u00E9"));
  EXPECT_EQ(composed("e\u0301"), "\u00E9");
  // Full folding turns ß into ss, so the result may be longer than the input in characters.
  EXPECT_EQ(caseFolded("\u00C9TUDE Stra\u00DFe"), caseFolded("\u00E9tude STRASSE"));
  EXPECT_EQ(caseFolded("I"), "i");
  EXPECT_EQ(trimmed(" \u00A0\n\u2003a b\u2029 "), "a b");
  EXPECT_EQ(trimmed(" \n"), "");
}

TEST(Text, IsCutBetweenWholeCharacters) {
  // The string has 5 bytes: a is 1, e is 1, its accent 2 and b 1. A limit of 3 would split the
  // accent from its letter, so only "a" is kept, while 4 takes both and 9 takes everything.
  const std::pair<std::size_t, const char*> cases[] = {
      {0, ""}, {1, "a"}, {3, "a"}, {4, "ae\u0301"}, {9, "ae\u0301b"}};
  for (const auto& [bytes, start] : cases) EXPECT_EQ(beginning("ae\u0301b", bytes), start) << bytes;
}

TEST(Text, MatchesOnlyAsAWhole) {
  EXPECT_TRUE(matches("123456", "^[0-9]{6,8}$"));
  // In many regex engines $ also matches before a final line break; here it must not.
  EXPECT_FALSE(matches("123456\n", "^[0-9]{6,8}$"));
  EXPECT_FALSE(matches("x123456", "[0-9]{6,8}"));
}

TEST(Text, KnowsBrokenUtf8) {
  EXPECT_TRUE(isUtf8("\u20B9"));
  // In order: a byte that never occurs, a cut sequence, an overlong form, a surrogate and a code
  // point above U+10FFFF.
  for (const auto* text : {"\xFF", "\xE2\x82", "\xC0\xAF", "\xED\xA0\x80", "\xF4\x90\x80\x80"}) {
    EXPECT_FALSE(isUtf8(text));
  }
}

TEST(Identifiers, HaveOneForm) {
  EXPECT_TRUE(isUuid(newUuid()));
  EXPECT_NE(newUuid(), newUuid());
  EXPECT_TRUE(isUuid("0a1b2c3d-0000-4000-8000-00000000ABCD"));
  // One digit short, one too long, a digit in place of the first hyphen, and a letter that is not
  // hexadecimal.
  for (const auto* text : {"", "0a1b2c3d-0000-4000-8000-00000000ABC", "0a1b2c3d-0000-4000-8000-00000000ABCDE",
                           "0a1b2c3d00000-4000-8000-00000000ABCD", "0a1b2c3d-0000-4000-8000-00000000ABCG"}) {
    EXPECT_FALSE(isUuid(text)) << text;
  }
  EXPECT_TRUE(isSha256Hex(std::string(64, 'f')));
  EXPECT_FALSE(isSha256Hex(std::string(63, 'f')));
  // A digest must be in lower case, while a UUID may mix both.
  EXPECT_FALSE(isSha256Hex(std::string(64, 'F')));
}
