/*
 * Checks how headnoteBlocks turns the texts of a page into a record of at most 120,000 characters.
 * The helper wraps the texts in a message for document "7" and asks for the document given. Too
 * much text is cut and marked as truncated, while too many blocks or a wrong document yield no
 * record.
 */
#include "research/headnotes.h"

#include <gtest/gtest.h>

#include <vector>

using namespace velmor;

namespace {

std::optional<SCCRunPolicy::HeadnoteBlocks> blocks(const std::vector<std::string>& texts,
                                                   const char* id = "7") {
  Json list = Json::array();
  for (const auto& text : texts) list.push_back({{"text", text}});
  return SCCRunPolicy::headnoteBlocks({{"kind", "scc_headnotes"}, {"documentId", "7"}, {"blocks", list}}, id);
}

/// A letter of two code points.
std::string letters(int count) {
  // Three bytes in UTF-8 but two code points, so a count of bytes or code points would miss the
  // expected numbers.
  std::string text;
  for (int i = 0; i < count; ++i) text += "e\u0301";
  return text;
}

}  // namespace

TEST(Headnotes, AreCutAtTheirLimit) {
  const auto whole = blocks({letters(70'000), "", std::string(50'000, 'x')});
  ASSERT_TRUE(whole);
  EXPECT_EQ(whole->characters, 120'000);
  EXPECT_EQ(whole->record["truncated"], false);
  EXPECT_EQ(whole->record["blocks"][1]["ordinal"], 2);

  // The first text leaves 120,000 - 70,000 = 50,000 characters, so the second is cut there,
  // between whole letters, and "more" gets no block.
  const auto cut = blocks({std::string(70'000, 'x'), letters(70'000), "more"});
  EXPECT_EQ(cut->characters, 120'000);
  EXPECT_EQ(cut->record["truncated"], true);
  EXPECT_EQ(cut->record["blocks"].size(), 2);
  EXPECT_EQ(cut->record["blocks"][1]["text"], letters(50'000));
}

TEST(Headnotes, AreRefusedWhole) {
  EXPECT_TRUE(blocks(std::vector<std::string>(200, "x")));
  // One block above 200 refuses the whole message and does not shorten the list.
  EXPECT_FALSE(blocks(std::vector<std::string>(201, "x")));
  EXPECT_FALSE(blocks({"x"}, "8"));
  EXPECT_FALSE(blocks({"", ""}));
  EXPECT_FALSE(SCCRunPolicy::headnoteBlocks(nullptr, "7"));
}
