/*
 * Checks how the names of courts and sources pick paths out of the facets of a result page. One
 * small set of facets serves most tests, and two helpers call facetPaths: paths returns the picked
 * paths, failure turns the thrown failure into its kind. The last test checks the key that
 * normalizedCourt makes of a name.
 */
#include "research/facet_paths.h"

#include <gtest/gtest.h>

using namespace velmor;

namespace {

// The tests pick entries by index, so new ones belong at the end. An entry with an empty path or
// none must not disturb the search.
const Json kFacets = {
    {{"path", {"Courts", "High Courts", "High Court of Delhi"}}, {"count", "12"}},
    {{"path", {"Foreign Courts", "High Court of Delhi"}}},
    {{"path", {"Courts", "Supreme Court"}}},
    {{"path", {"उच्च न्यायालय"}}},
    {{"path", {"सर्वोच्च न्यायालय"}}},
    {{"path", Json::array()}},
    {{"count", "3"}},
};

Json paths(const Json& courts, const Json& sources, const Json& facets = kFacets) {
  return SCCRunPolicy::facetPaths({{"courts", courts}, {"sources", sources}}, facets);
}

std::optional<SCCExecutionFailure::Kind> failure(const Json& courts, const Json& facets = kFacets) {
  try {
    paths(courts, Json::array(), facets);
    return std::nullopt;
  } catch (const SCCExecutionFailure& thrown) {
    return thrown.kind();
  }
}

}  // namespace

TEST(FacetPaths, StandForCourtsAndSources) {
  const auto& delhi = kFacets[0]["path"];
  EXPECT_EQ(paths({"Delhi HC"}, Json::array()), Json::array({delhi}));
  // The result follows the request, not the page: courts in the order asked, then sources. "SC"
  // gives entry 2, "Delhi High Court" entry 0, and the source "delhi hc" entry 1, which has the
  // same last name outside "Courts".
  EXPECT_EQ(paths({"SC", "Delhi High Court"}, {"delhi hc"}),
            Json::array({kFacets[2]["path"], delhi, kFacets[1]["path"]}));
  EXPECT_EQ(paths(Json::array(), Json::array(), nullptr), Json::array());
  // Of either name nothing would be left to compare.
  EXPECT_EQ(paths({"सर्वोच्च न्यायालय"}, Json::array()), Json::array({kFacets[4]["path"]}));
}

TEST(FacetPaths, TellAPageWithoutFiltersFromAMissingCourt) {
  using enum SCCExecutionFailure::Kind;
  EXPECT_EQ(failure({"Bombay High Court"}), noMatchingSources);
  EXPECT_EQ(failure({"மதராஸ்"}), noMatchingSources);
  // Without one usable path the page itself is in doubt, hence parserChanged. Where paths exist
  // but none fits, the court is what is missing.
  EXPECT_EQ(failure({"SC"}, Json::array()), parserChanged);
  EXPECT_EQ(failure({"SC"}, {{{"count", "3"}}}), parserChanged);
}

TEST(FacetPaths, KnowCourtsByManyNames) {
  for (const auto& [name, key] : std::initializer_list<std::pair<const char*, const char*>>{
           {"Supreme Court of India", "supremecourt"},
           {"High Court of Judicature at Bombay", "bombayhighcourt"},
           {"High Court for the State of Telangana", "telanganahighcourt"},
           {"Punjab & Haryana High Court", "punjabandharyanahighcourt"},
           {"HC", "hc"},
           {"High Court of", "highcourtof"},
           {"Tribunal Français", "tribunalfranais"},
       }) {
    // Word order, filler words and "&" are evened out, and a letter outside ASCII is dropped, as
    // the ç of "Français". "HC" and "High Court of" name no place and so stay as they are.
    EXPECT_EQ(SCCRunPolicy::normalizedCourt(name), key);
  }
}
