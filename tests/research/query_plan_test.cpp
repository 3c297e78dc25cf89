/*
 * Checks which query plans validatedPlan accepts, and which searches reopenQueries chooses for a
 * source. The plan tests start from one valid plan in a JSON file and change a single place, or
 * the years in both places that name them. A plan passes if it comes back equal to what went in.
 */
#include "research/query_plan.h"

#include <gtest/gtest.h>

#include <fstream>

#include "core/desktop_failure.h"
#include "places.h"
#include "research/with.h"

using namespace velmor;
using namespace velmor::test;

namespace {

// Read while the program starts, before any test runs. A missing or broken file makes parse throw
// there and ends the whole program.
const Json kPlan = Json::parse(std::ifstream(VELMOR_SOURCE "/tests/research/query_plan.json"));

// A refusal must be invalidInput; another kind fails the test even where a refusal is expected.
// Exceptions of other types are not caught here.
bool passes(const Json& plan) {
  try {
    return SCCRunPolicy::validatedPlan(plan) == plan;
  } catch (const DesktopFailure& failure) {
    EXPECT_EQ(failure.kind(), DesktopFailure::Kind::invalidInput);
    return false;
  }
}

bool passes(const char* path, const Json& value = nullptr) { return passes(with(kPlan, path, value)); }

Json repeated(const Json& value, int count) { return std::vector<Json>(count, value); }

}  // namespace

TEST(QueryPlan, PassesOnlyIfThisProgramCanFollowIt) {
  struct Case {
    const char* path;
    Json good, bad;
  };
  const auto letters = [](int count) { return Json(std::string(count, 'x')); };
  const Json group = kPlan["relevance"]["groups"][0];
  // Each row has a value that passes and a close one that does not, often on both sides of a
  // limit: 64 and 65 letters for an id, 12 and 13 groups. 40.0 passes as a whole number, while "5"
  // and 1 do not stand for a number and a boolean.
  for (const auto& [path, good, bad] : std::initializer_list<Case>{
           {"/contract_version", 2, 3},
           {"/prompt_version", "scc-keywords-v2", "scc-keywords-V2"},
           {"/queries/1/id", letters(64), letters(65)},
           {"/queries/1/id", "Q1", "q1"},
           {"/queries/1/query", "specific  performances", "Specific\n Performance"},
           {"/queries/1/query", letters(8192), letters(8193)},
           {"/queries/1/searchMode", "anyWords", "Boolean"},
           {"/queries/1/intent", letters(2000), ""},
           {"/shared/maxResults", 40.0, 41},
           {"/shared/topDocuments", 5, "5"},
           {"/shared/includeSynonyms", true, 1},
           {"/shared/sortOrder", "relevance", "chronological"},
           {"/shared/searchWithin", repeated(letters(500), 10), repeated("x", 11)},
           {"/shared/searchWithin", Json::array(), Json::array({letters(501)})},
           {"/relevance/groups", repeated(group, 12), repeated(group, 13)},
           {"/relevance/groups", Json::array({group}), Json::array()},
           {"/relevance/groups", Json::array({group}), Json::array({group, "sale"})},
           {"/relevance/groups/0/id", letters(64), ""},
           {"/relevance/groups/0/terms", repeated(letters(200), 20), Json::array()},
           {"/relevance/anchors", Json::array(), Json::array({""})},
           {"/relevance/anchors", Json::array({letters(300)}), Json::array({letters(301)})},
           {"/constraints/courts", repeated("x", 20), repeated("x", 21)},
           {"/constraints/sources", Json::array({letters(200)}), Json::array({letters(201)})},
           {"/capture/topK", 20, 19},
           {"/capture/maxQueries", 8, 2},
       }) {
    EXPECT_TRUE(passes(path, good)) << path << " " << good;
    EXPECT_FALSE(passes(path, bad)) << path << " " << bad;
    // The default value is null, which none of these fields accepts.
    EXPECT_FALSE(passes(path)) << path;
  }
}

TEST(QueryPlan, NamesTheSameYearsTwice) {
  // Sets the years in both parts of the plan and leaves their other fields alone, since update
  // replaces just the keys it is given.
  const auto years = [](const Json& shared, const Json& constraints) {
    auto plan = kPlan;
    plan["shared"].update(shared);
    plan["constraints"].update(constraints);
    return passes(plan);
  };
  const auto range = [](const Json& from, const Json& to) {
    return Json{{"yearFrom", from}, {"yearTo", to}};
  };
  // 1700 and 2100 are themselves allowed, and so are a single year and an open start.
  EXPECT_TRUE(years(range(1700, 2100), range(1700, 2100)));
  EXPECT_TRUE(years(range(2000, 2000), range(2000, 2000)));
  EXPECT_TRUE(years(range(nullptr, 2000), range(nullptr, 2000)));
  EXPECT_FALSE(years(range(2000, 1999), range(2000, 1999)));
  EXPECT_FALSE(years(range(1699, 2000), range(1699, 2000)));
  EXPECT_FALSE(years(range(2000, "2001"), range(2000, "2001")));
  // Each range here would do by itself, but the two parts must agree, also on which end is open.
  EXPECT_FALSE(years(range(2000, nullptr), range(2001, nullptr)));
  EXPECT_FALSE(years(range(2000, 2001), range(2000, nullptr)));
}

TEST(QueryPlan, ReopensASourceWithTheSearchesThatFoundIt) {
  // The second paragraph has no queryIds, which must not stop the search through the others.
  const Json source = {{"paragraphs", {{{"queryIds", {"q3"}}}, {{"text", "Found by none"}}}}};
  Json queries = Json::array();
  for (int i = 1; i <= 10; ++i)
    queries.push_back({{"id", "q" + std::to_string(i)}, {"sortOrder", "relevance"}});
  const auto requests =
      SCCRunPolicy::reopenQueries(source, queries, {{"sortOrder", "headingAsc"}, {"maxResults", 40}});
  // Eight of the ten queries remain. The one that found the source comes first, and the rest fill
  // up in their own order: q3, q1, q2, q4, q5, q6, q7, q8. So q9 and q10 fall away.
  ASSERT_EQ(requests.size(), 8);
  // The query's own sortOrder wins over the shared one, and the shared settings supply just what
  // the query lacks, here maxResults.
  EXPECT_EQ(requests[0], Json({{"id", "q3"}, {"sortOrder", "relevance"}, {"maxResults", 40}}));
  EXPECT_EQ(requests[1]["id"], "q1");
  EXPECT_EQ(requests[7]["id"], "q8");
}
