/*
 * Checks how the results of several searches are consolidated into findings, one for each
 * judgement, with ranked paragraphs. A recorded run pins the whole outcome; the other tests build
 * small matches with matchOf() and look at one rule each: ranking, notices, spelling and the
 * merging of cases. Plans name the terms that make a paragraph relevant, so the texts are written
 * around those. Nothing is stored between the calls, which take results and a plan and return
 * JSON.
 */
#include "research/consolidation.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "places.h"
#include "platform/crypto.h"

using namespace velmor;

namespace {

// A file that cannot be opened gives an empty text here, and the trouble shows only in the
// parsing.
std::string written() {
  std::ostringstream text;
  text << std::ifstream(VELMOR_SOURCE "/tests/research/consolidation.json").rdbuf();
  return text.str();
}

using Ordered = nlohmann::ordered_json;

// Turns {"a":1,"b":2} into {"b":2,"a":1} at every depth and leaves the order of arrays alone,
// since that carries meaning. It needs the ordered kind of JSON, which writes keys in the order of
// their insertion.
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

// The id serves as document, citation and key at once, so matches with different ids stand for
// different judgements.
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
  // Indented, so that a failure shows the lines that differ.
  EXPECT_EQ(consolidated(record).dump(1), record["findings"].dump(1));
  const auto reversed = withKeysReversed(Ordered::parse(written())).dump();
  EXPECT_EQ(consolidated(parseJson(reversed)).dump(), record["findings"].dump());
}

TEST(Consolidation, KeepsTwentyParagraphsAndTheBestOfEachJudgementFirst) {
  const Json plan = {{"relevance", {{"groups", {{{"terms", {"lease"}}}}}, {"anchors", Json::array()}}}};
  Json many = Json::array();
  // With the one paragraph of "short" there are 26 candidates for 20 places. Ranking by paragraph
  // alone could crowd that one out.
  for (int i = 0; i < 25; ++i) {
    many.push_back({{"text", "Clause " + std::to_string(i) + " of this lease binds whoever comes after."}});
  }
  const Json few = {{{"text", "No other judgement says it: the lease had ended long before notice."}}};
  const auto findings = SCCRunPolicy::consolidate(
      {{{"queryId", "q"}, {"matches", {matchOf("long", many), matchOf("short", few)}}}}, plan);
  ASSERT_EQ(findings.size(), 2);
  std::set<int> ranks;
  for (const auto& source : findings) {
    // Two judgements share the first two ranks, so the best paragraph of each must have 1 or 2.
    EXPECT_LE(source["paragraphs"][0]["rank"], 2);
    for (const auto& paragraph : source["paragraphs"]) ranks.insert(paragraph["rank"].get<int>());
  }
  // The set drops repeated ranks. Twenty different ones with 20 as the highest are 1 to 20,
  // without a gap or a tie.
  EXPECT_EQ(ranks.size(), 20);
  EXPECT_EQ(*ranks.rbegin(), 20);
}

TEST(Consolidation, TellsNoticesOfTheSiteFromWhatACourtSays) {
  const Json plan = {{"relevance", {{"groups", {{{"terms", {"lease"}}}}}}}};
  // These sentences use the words of notices, such as "subscribe" and "all rights reserved",
  // inside what a court says. They and the notices below all mention a lease, so a missing term
  // cannot be what tells them apart.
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
  // Each term has one paragraph below, in the same order, that prints it with other signs: a curly
  // apostrophe, another hyphen, "498-A" for "498A", "F. I. R." for "FIR", or "IPC" for "I.P.C.". A
  // spelling that is not recognised costs its paragraph, and the count at the end falls below
  // nine.
  const Json terms = {"workmen's dues", "non-payment", "498A", "FIR", "CrPC",
                      "I.P.C.",         "NDPS Act",    "SLP",  "part"};
  const Json plan = {{"relevance", {{"groups", {{{"terms", terms}}}}}}};
  const Json paragraphs = {{{"text", "The claim for the workmen’s dues came late."}},
                           {{"text", "It rests on the non‑payment of their wages."}},
                           {{"text", "He was charged under Section 498-A of the Code."}},
                           {{"text", "The F. I. R. was lodged on the day after the fire."}},
                           {{"text", "She asked for it under the Cr.P.C. and was refused."}},
                           {{"text", "He was charged under Section 302 IPC and acquitted."}},
                           {{"text", "The N.D.P.S. Act asks for a witness to the search."}},
                           {{"text", "The S.L.P.No.7 of 2019 was withdrawn by the tenant."}},
                           {{"text", "A part-payment was offered to the landlord."}}};
  const auto findings = SCCRunPolicy::consolidate({{{"matches", {matchOf("a", paragraphs)}}}}, plan);
  ASSERT_EQ(findings.size(), 1);
  EXPECT_EQ(findings[0]["paragraphs"].size(), paragraphs.size());
}

TEST(Consolidation, TellsCasesThatBeginOnOnePageApart) {
  const Json plan = {{"relevance", {{"groups", {{{"terms", {"lease"}}}}}}}};
  // All cases get the same citation, so only title, date and document can tell them apart. The
  // text ends with the document's id, which lets the loop below check that a merged paragraph
  // still names the document it came from.
  const auto found = [](const std::string& id, const char* title, const char* date) {
    auto match = matchOf("(1999) 49 SCC 301", {{{"text", "So this lease was read in document " + id}}});
    auto& metadata = match["metadata"];
    metadata["title"] = title;
    metadata["doi"] = metadata["identity"]["documentId"] = id;
    metadata["identity"]["date"] = date;
    return Json{{"matches", {match}}};
  };
  // The first four differ in a party or in the date. Document 1 returns with a shorter title and
  // no date and is known by its id. Document 4 swaps the parties of 2 and writes the same day as
  // 1999-05-03; 5 joins 3 only if 4.5.1999 is read with the day first, as 4 May; 7 is 6 with its
  // date turned round.
  const Json results = {
      found("1", "A v. State of Goa", "3 May 1999"), found("2", "B v. State of Goa", "3 May 1999"),
      found("3", "A v. State of Goa", "4 May 1999"), found("6", "A v. State of Goa", "5 March 1999"),
      // The same again, as other searches and documents spell them.
      found("1", "A v. State", ""), found("4", "State of Goa vs B & Ors.", "1999-05-03"),
      found("5", "A V/S STATE OF GOA", "4.5.1999"), found("7", "A v. State of Goa", "March 5, 1999")};
  std::set<std::set<std::string>> cases;
  for (const auto& source : SCCRunPolicy::consolidate(results, plan)) {
    cases.insert(source["documentIds"].get<std::set<std::string>>());
    EXPECT_EQ(source["id"], "source-" + sha256Hex(source["identity"]["key"].get<std::string>()));
    for (const auto& paragraph : source["paragraphs"]) {
      EXPECT_TRUE(paragraph["text"].get<std::string>().ends_with(paragraph["documentId"].get<std::string>()));
    }
  }
  EXPECT_EQ(cases, (std::set<std::set<std::string>>{{"1"}, {"2", "4"}, {"3", "5"}, {"6", "7"}}));
}

TEST(Consolidation, TakesNothingFromNothing) {
  EXPECT_EQ(SCCRunPolicy::consolidate(Json::array(), Json::object()), Json::array());
  // Entries that are no objects, a match that is a number and a plan that is null are passed over
  // without an exception.
  EXPECT_EQ(SCCRunPolicy::consolidate({1, nullptr, {{"matches", {1}}}}, nullptr), Json::array());
}
