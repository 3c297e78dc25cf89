#include "core/text.h"

#include <gtest/gtest.h>

using namespace velmor;

TEST(Text, CountsWhatAReaderSees) {
  EXPECT_EQ(characterCount(""), 0U);
  EXPECT_EQ(characterCount("abc"), 3U);
  EXPECT_EQ(characterCount("e\u0301\U0001F469\u200D\u2696\uFE0F"), 2U);
}

TEST(Text, MatchesOnlyAsAWhole) {
  EXPECT_TRUE(matches("123456", "^[0-9]{6,8}$"));
  EXPECT_FALSE(matches("123456\n", "^[0-9]{6,8}$"));
  EXPECT_FALSE(matches("x123456", "[0-9]{6,8}"));
}

TEST(Text, TrimsWhiteSpaceOfAnyKind) {
  EXPECT_EQ(trimmed("\u00A0 \n a b\t\u2003"), "a b");
  EXPECT_EQ(trimmed(" \n"), "");
}
