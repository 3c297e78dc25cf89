/*
 * Checks that parseJson puts U+FFFD for half a surrogate pair and keeps whole pairs.
 */
#include "core/json.h"

#include <gtest/gtest.h>

using namespace velmor;

TEST(Json, ReadsTextsThatWereCutInsideACharacter) {
  const std::pair<const char*, const char*> cases[] = {
      {R"("lease \ud83d")", "lease \uFFFD"},
      {R"("\uDCC4 lease")", "\uFFFD lease"},
      {R"("\ud83d\ud83d\udcc4\\ud83d")", "\uFFFD\U0001F4C4\\ud83d"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(parseJson(text), expected) << text;
  // A missing quote, a short escape and trailing text still throw.
  for (const auto* text : {R"("\ud83d)", R"("\ud8")", R"("\ud83d" x)"}) {
    EXPECT_THROW(parseJson(text), Json::exception) << text;
  }
}
