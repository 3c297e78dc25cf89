/*
 * Checks the texts that a run's JSON is turned into: a table of runs for the detail line, then one
 * run that offers a skip until its id is taken away.
 */
#include "browser/scc_run_texts.h"

#include <gtest/gtest.h>

using namespace velmor;

// The search under way is the completed count plus one, but no more than the total: 1 of 5
// completed gives Search 2 of 5, while 3 of 3 gives Search 3 of 3. Without a completed count, it
// starts at Search 1. A damaged progress still gives a text.
TEST(SCCRunTexts, TellsWhatARunIsDoing) {
  const struct {
    const char *run, *detail;
  } cases[] = {
      {R"({"status": "running", "progress": {"stage": "searching", "completedQueries": 1, "totalQueries": 5}})",
       "Searching SCC · Search 2 of 5"},
      {R"({"progress": {"stage": "reading", "totalQueries": 4, "currentSource": 3, "totalSources": 8}})",
       "Reading sources · Search 1 of 4 · Source 3 of 8"},
      {R"({"progress": {"stage": "saved", "completedQueries": 3, "totalQueries": 3}})",
       "References saved on this computer · 3 of 3 searches complete"},
      {R"({"status": "failed", "progress": {"stage": "paused", "completedQueries": 1, "totalQueries": 3}})",
       "SCC needs attention · 1 of 3 searches complete"},
      {R"({"progress": {"stage": "checking", "completedQueries": 3, "totalQueries": 3}})",
       "Checking references · Search 3 of 3"},
      {R"({"status": "needs_connection", "progress": {"stage": "searching"}})", "SCC needs verification"},
      {R"({"status": "needs_connection",
           "error": {"message": "Sign in to SCC Online to continue this search."}})",
       "Sign in to SCC Online"},
      {R"({"status": "partial", "progress": {"stage": "skipping"}})", "Moving to the next search"},
      {R"({"status": "completed", "progress": {"stage": "of a newer program"}})", "SCC research"},
      {R"({"progress": "damaged"})", "Waiting in the queue"},
  };
  for (const auto& [run, detail] : cases) EXPECT_EQ(sccRunTexts(parseJson(run), 0).detail, detail) << run;
}

TEST(SCCRunTexts, OffersToSkipOnlyASearchThatItCanName) {
  auto run = parseJson(R"({"id": "r", "progress": {"canSkipSearch": true, "queryId": "q"}})");
  EXPECT_EQ(sccRunTexts(run, 2).skip->queryID, "q");
  EXPECT_EQ(sccRunTexts(run, 2).queue, "2 queued · Computer Use");
  // Without its id the run cannot be named, so no skip is offered, although canSkipSearch and
  // queryId are still there.
  run.erase("id");
  EXPECT_FALSE(sccRunTexts(run, 0).skip);
}
