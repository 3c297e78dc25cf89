/*
 * Checks which file paths an update may contain. isValid turns the exception of
 * UpdatePath::validate into a bool, and comparisonKey decides when two paths count as the same.
 */
#include "core/update_path.h"

#include <gtest/gtest.h>

#include "core/update_failure.h"

using namespace velmor;

namespace {

bool isValid(std::string_view path, bool allowingWellKnownDirectory = false) {
  try {
    UpdatePath::validate(path, allowingWellKnownDirectory);
    return true;
  } catch (const UpdateFailure& failure) {
    // A refusal for another reason fails the test, even where false was expected.
    EXPECT_EQ(failure.kind(), UpdateFailure::Kind::unsafePath);
    return false;
  }
}

}  // namespace

TEST(UpdatePath, AcceptsPlainRelativePathsOnly) {
  using namespace std::string_view_literals;
  for (const auto path : {"index.html"sv, "assets/app.js"sv, ".well-known/assetlinks.json"sv, "map.js"sv,
                          "a b/\u00E9.js"sv, "a..b/c."sv}) {
    EXPECT_TRUE(isValid(path)) << path;
  }
  // Refused are empty parts, dot parts, backslashes, colons, hidden characters, source maps in any
  // case, uncomposed accents and hidden files.
  for (const auto path : {""sv, "/a"sv, "a/"sv, "a//b"sv, "./a"sv, "a/../b"sv, "a\\b"sv, "c:a"sv, "a\tb"sv,
                          "a\n"sv, "a\0b"sv, "a\u200Bb"sv, "app.js.map"sv, "APP.JS.MAP"sv, "e\u0301.js"sv,
                          "a\xFF"sv, "assets/.env"sv, ".well-known"sv, ".well-known/other.json"sv}) {
    EXPECT_FALSE(isValid(path)) << path;
  }
  // The flag admits the directory itself, but not other dot names.
  EXPECT_TRUE(isValid(".well-known", true));
  EXPECT_FALSE(isValid(".git", true));
}

TEST(UpdatePath, LimitsTheLengthInBytes) {
  std::string path = "ab";
  // 2 bytes plus 511 times 2 make 1024, the longest path allowed.
  for (int i = 0; i < 511; ++i) path += "\u00E9";
  EXPECT_TRUE(isValid(path));
  EXPECT_FALSE(isValid(path + "a"));
}

TEST(UpdatePath, ComparesWithoutCaseAndFormOfAccents) {
  // The keys match although one É is a single code point and the other a lower-case e with a
  // separate accent.
  EXPECT_EQ(UpdatePath::comparisonKey("assets/App\u00C9.js"),
            UpdatePath::comparisonKey("Assets/appe\u0301.js"));
  EXPECT_NE(UpdatePath::comparisonKey("a.js"), UpdatePath::comparisonKey("b.js"));
}
