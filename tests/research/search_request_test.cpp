/*
 * Checks how loose search options become a complete payload. Missing or unusable values get
 * defaults, numbers are held within bounds, and years that make no sense are left out. Only a bad
 * query is refused with an exception.
 */
#include "research/search_request.h"

#include <gtest/gtest.h>

#include "core/desktop_failure.h"

using namespace velmor;

TEST(SearchRequest, FillsGapsAndKeepsBounds) {
  EXPECT_EQ(SCCRequest::searchPayload({{"query", "\n lease "}}), parseJson(R"({
    "query": "lease", "maxResults": 40, "topDocuments": 3, "maxParagraphsPerDocument": 8, "searchMode": "allWords",
    "sortOrder": "relevance", "facetPaths": [], "searchWithin": [], "paragraphMode": "matches"})"));
  // Here 600 comes down to 500 and -3 up to 0, while the text "9" and the unknown mode "Phrase"
  // give way to the defaults. A year may be text with a sign or a whole number such as 1700.0. One
  // wrong element empties the whole `searchWithin`.
  const auto payload = SCCRequest::searchPayload(parseJson(R"({
    "query": "lease", "maxResults": 600, "topDocuments": -3, "maxParagraphsPerDocument": "9", "searchMode": "Phrase",
    "sortOrder": "coramSmallest", "yearFrom": "+1990", "yearTo": 1700.0, "facetPaths": [["Courts"], []],
    "searchWithin": ["a", 1], "paragraphMode": "", "includeSynonyms": true})"));
  EXPECT_EQ(payload, parseJson(R"({
    "query": "lease", "maxResults": 500, "topDocuments": 0, "maxParagraphsPerDocument": 8, "searchMode": "allWords",
    "sortOrder": "coramSmallest", "yearFrom": 1990, "yearTo": 1700, "facetPaths": [["Courts"], []],
    "searchWithin": [], "paragraphMode": "", "includeSynonyms": true})"));
}

TEST(SearchRequest, DropsYearsThatAreNone) {
  // 1699 is one below the year 1700 accepted above. The last value has too many digits for an
  // integer.
  for (const Json& year : {Json(" 1990"), Json("1990 "), Json("2101"), Json(""), Json("+-1990"), Json(1699),
                           Json(1990.5), Json(true), Json("99999999999999999999")}) {
    EXPECT_FALSE(SCCRequest::searchPayload({{"query", "lease"}, {"yearTo", year}}).contains("yearTo"))
        << year;
  }
}

TEST(SearchRequest, NoticesOperatorsInTheQuery) {
  const auto mode = [](const char* query) {
    return SCCRequest::searchPayload({{"query", query}})["searchMode"];
  };
  // Only capital operators that are words of their own count, so neither "ANDERSON" nor "NOTICE"
  // switches the mode.
  EXPECT_EQ(mode("lease\nAND (notice)"), "boolean");
  EXPECT_EQ(mode("NOT lease"), "boolean");
  EXPECT_EQ(mode("lease and ANDERSON or NOTICE"), "allWords");
}

TEST(SearchRequest, NeedsAQuery) {
  for (const Json& query : {Json(), Json(7), Json(" \n"), Json(std::string(8193, 'x'))}) {
    EXPECT_THROW(SCCRequest::searchPayload({{"query", query}}), DesktopFailure) << query;
  }
}
