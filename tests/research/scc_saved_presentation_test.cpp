/*
 * Checks the plain text made from saved SCC captures of several shapes: sources with paragraphs,
 * lists of matches and single records. Each case pairs the JSON of a capture with the text
 * expected below the title, and one loop runs them all.
 */
#include "research/scc_saved_presentation.h"

#include <gtest/gtest.h>

using namespace velmor;

namespace {

struct Case {
  const char* capture;
  std::string expected;  // after the title
};

// Expected where a capture has nothing to show, or has sources under a contract version that is
// text instead of the number 2.
const std::string kNothing =
    "No readable text was included in this capture. Open its saved PDF or repeat the capture while "
    "connected.";

// Blank texts are skipped, and so are elements of the wrong type in a list of matching paragraphs
// or warnings. A paragraph number given as text makes "¶ 14", while the number 15 makes "Excerpt".
// A source without a title takes its citation, so "C" appears twice, but an empty title stays
// empty. One source that is no object sends the whole capture back to its plain fields, here the
// summary "S". An empty list of matches has its own sentence, which changes with `withOptions`.
const Case kCases[] = {
    {R"({})", kNothing},
    {R"({"contract_version": 2, "sources": [], "truncated": true, "warnings": ["1 of 2 searches", "w"]})",
     "1 of 2 searches\nw\n\nNo relevant SCC paragraphs were retained."},
    {R"({"contract_version": 2, "sources": [
      {"title": "Appellant v. State", "citation": "(2019) 4 SCC 12",
       "headnotes": {"blocks": [{"text": "First note."}, {"text": " "}, {"text": "Second note."}], "truncated": true},
       "paragraphs": [{"text": " The appeal fails.", "paragraphNumber": "14"}, {"text": "\n"},
                      {"text": "Costs follow.", "paragraphNumber": 15}]},
      {"citation": "C", "headnotes": {"blocks": [], "truncated": true}},
      {"title": "", "headnotes": {"blocks": [{"text": 1}]}},
      {"paragraphs": [{"text": "a"}, 1]}]})",
     R"(Appellant v. State

(2019) 4 SCC 12

SCC headnotes
First note.

Second note.

The saved headnotes reached the local capture limit.

¶ 14
 The appeal fails.

Excerpt
Costs follow.

C

C



SCC headnotes


SCC source)"},
    {R"({"contract_version": "2", "sources": []})", kNothing},
    {R"({"contract_version": 2, "sources": [1], "summary": "S"})", "S"},
    {R"({"truncated": true})", "This saved capture is limited to 30,000 characters or 400 paragraphs."},
    {R"({"truncated": 1, "date": "2019", "partyName": "P", "court": "", "text": "T", "preview": "no",
         "matches": [{}], "warnings": ["a", "", "b"]})",
     "This saved capture is limited to 30,000 characters or 400 paragraphs.\n\nP\n2019\n\nT\n\na\n\nb"},
    {R"({"results": {"matches": [
      {"citation": "C", "summary": "S", "matchingParagraphs": ["p", {"text": "", "content": "c"}, 7, " "]},
      {"title": "T", "citation": "C", "matchingParagraphs": [], "paragraphs": ["unread"]},
      {"paragraphs": [{"text": "t"}]}]}})",
     "1. C\n\nS\n\np\n\nc\n\n2. T\n\nC\n\n3. Result 3\n\nt"},
    {R"({"resultConsolidation": {}, "results": {"matches": [{"title": "unread"}]}, "preview": "P"})", "P"},
    {R"({"source": "scc", "items": [], "resultConsolidation": {"matches": []}, "warnings": []})",
     "SCC found no matching judgement."},
    {R"({"items": [], "withOptions": true})",
     "SCC found no matching judgement with the options that you chose."},
    {R"({"items": [{}], "matches": [{"title": "T"}], "withOptions": true})",
     "Found with the options that you chose.\n\n1. T"},
    {R"({"matches": [{"title": "T"}, 1], "found": false, "warnings": ["a", 1]})",
     "SCC opened no judgement for this citation."},
};

}  // namespace

TEST(SccSavedPresentation, ReadsEveryCapture) {
  for (const auto& [capture, expected] : kCases) {
    // The title and a blank line are put in front here, so the table holds only what follows. A
    // failure prints the capture.
    EXPECT_EQ(SCCSavedPresentation::text(parseJson(capture), "Title"), "Title\n\n" + expected) << capture;
  }
}
