#include "research/consolidation.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "places.h"

using namespace velmor;

namespace {

std::string written() {
  std::ostringstream text;
  text << std::ifstream(VELMOR_SOURCE "/tests/research/consolidation.json").rdbuf();
  return text.str();
}

using Ordered = nlohmann::ordered_json;

Ordered withKeysReversed(const Ordered& value) {
  if (!value.is_structured()) return value;
  Ordered result = value.is_array() ? Ordered::array() : Ordered::object();
  for (const auto& entry : value) {
    if (value.is_array()) result.push_back(withKeysReversed(entry));
  }
  for (auto entry = value.rbegin(); value.is_object() && entry != value.rend(); ++entry) {
    result[entry.key()] = withKeysReversed(*entry);
  }
  return result;
}

Json consolidated(const Json& record) { return SCCRunPolicy::consolidate(record["results"], record["plan"]); }

Json matchOf(const std::string& id, const Json& paragraphs) {
  const Json identity = {
      {"version", 1}, {"verified", true}, {"documentId", id}, {"citation", id}, {"key", id}};
  return {{"citation", id},
          {"metadata", {{"doi", id}, {"identity", identity}}},
          {"matchingParagraphs", paragraphs}};
}

}  // namespace

TEST(Consolidation, GivesTheSameFindingsHoweverTheResultsAreWritten) {
  const auto record = parseJson(written());
  EXPECT_EQ(consolidated(record).dump(1), record["findings"].dump(1));
  const auto reversed = withKeysReversed(Ordered::parse(written())).dump();
  EXPECT_EQ(consolidated(parseJson(reversed)).dump(), record["findings"].dump());
}

TEST(Consolidation, KeepsTwentyParagraphsAndTheBestOfEachJudgementFirst) {
  const Json plan = {{"relevance", {{"groups", {{{"terms", {"lease"}}}}}, {"anchors", Json::array()}}}};
  Json many = Json::array();
  for (int i = 0; i < 25; ++i) {
    many.push_back({{"text", "Clause " + std::to_string(i) + " of this lease binds whoever comes after."}});
  }
  const Json few = {{{"text", "No other judgement says it: the lease had ended long before notice."}}};
  const auto findings = SCCRunPolicy::consolidate(
      {{{"queryId", "q"}, {"matches", {matchOf("long", many), matchOf("short", few)}}}}, plan);
  ASSERT_EQ(findings.size(), 2);
  std::set<int> ranks;
  for (const auto& source : findings) {
    EXPECT_LE(source["paragraphs"][0]["rank"], 2);
    for (const auto& paragraph : source["paragraphs"]) ranks.insert(paragraph["rank"].get<int>());
  }
  EXPECT_EQ(ranks.size(), 20);
  EXPECT_EQ(*ranks.rbegin(), 20);
}

TEST(Consolidation, TellsNoticesOfTheSiteFromWhatACourtSays) {
  const Json plan = {{"relevance", {{"groups", {{{"terms", {"lease"}}}}}}}};
  const std::set<std::string> said = {
      "We are unable to subscribe to the view that the lease had ended.",
      "By this lease the land was granted, all rights reserved, for ten years.",
      "All rights reserved to the owner end with the lease.",
      "The false page asked the tenant: please login to see your lease.",
  };
  Json paragraphs = Json::array();
  for (const auto& text : said) paragraphs.push_back({{"text", text}});
  for (const auto* notice : {
           "Subscribe to our digest of judgments on every lease.",
           "Please login to read what other courts say of a lease.",
           "Copyright SCC. All rights reserved. Lease and Rent Reports.",
           "© 2024 Lease and Rent Reports. All rights reserved.",
           "All rights reserved. Lease and Rent Reports, Lucknow.",
       }) {
    paragraphs.push_back({{"text", notice}});
  }
  std::set<std::string> found;
  for (const auto& source : SCCRunPolicy::consolidate({{{"matches", {matchOf("a", paragraphs)}}}}, plan)) {
    for (const auto& paragraph : source["paragraphs"]) found.insert(paragraph["text"]);
  }
  EXPECT_EQ(found, said);
}

TEST(Consolidation, FindsTermsWhoseSignsArePrintedOtherwise) {
  const Json plan = {
      {"relevance", {{"groups", {{{"terms", {"workmen's dues", "non-payment", "498A", "FIR", "part"}}}}}}}};
  const Json paragraphs = {{{"text", "The claim for the workmen’s dues came late."}},
                           {{"text", "It rests on the non‑payment of their wages."}},
                           {{"text", "He was charged under Section 498-A of the Code."}},
                           {{"text", "The F.I.R. was lodged on the day after the fire."}},
                           {{"text", "A part-payment was offered to the landlord."}}};
  const auto findings = SCCRunPolicy::consolidate({{{"matches", {matchOf("a", paragraphs)}}}}, plan);
  ASSERT_EQ(findings.size(), 1);
  EXPECT_EQ(findings[0]["paragraphs"].size(), paragraphs.size());
}

TEST(Consolidation, GivesNoJudgementTheWordsOfAnotherOnTheSamePage) {
  const Json plan = {{"relevance", {{"groups", {{{"terms", {"lease"}}}}}}}};
  const auto decided = [](const char* date, const char* text) {
    auto match = matchOf("(1999) 49 SCC 301", {{{"text", text}}});
    match["metadata"]["identity"]["date"] = date;
    return Json{{"matches", {match}}};
  };
  const auto findings = SCCRunPolicy::consolidate({decided("3 May 1999", "This lease ended with the year."),
                                                   decided("4 May 1999", "That lease never came to an end.")},
                                                  plan);
  ASSERT_EQ(findings.size(), 1);
  EXPECT_EQ(findings[0]["paragraphs"].size(), 1);
}

TEST(Consolidation, TakesNothingFromNothing) {
  EXPECT_EQ(SCCRunPolicy::consolidate(Json::array(), Json::object()), Json::array());
  EXPECT_EQ(SCCRunPolicy::consolidate({1, nullptr, {{"matches", {1}}}}, nullptr), Json::array());
}
