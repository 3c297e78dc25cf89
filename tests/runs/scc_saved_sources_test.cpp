/*
 * Plays one research run to its end and holds a second in its search, then asks to open a saved
 * source of the first. The request answers that nothing is opened, and the browser reaches the
 * open step after the second run has completed, although the network goes and the run is suspended
 * in between.
 */
#include "runs/scc_saved_sources.h"

#include <gtest/gtest.h>

#include "runs/run_world.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class SccSavedSourcesTest : public testing::Test, protected RunWorld {
 protected:
  SccSavedSourcesTest() {
    const Json identity = {
        {"version", 1}, {"verified", true}, {"documentId", "7"}, {"citation", "AIR 7"}, {"key", "7"}};
    browser.results["resultConsolidation"]["matches"] = {
        {{"citation", "AIR 7"},
         {"metadata", {{"doi", "7"}, {"identity", identity}}},
         {"matchingParagraphs", {{{"text", "An appeal was the only remedy that was left."}}}}}};
  }
  Json findingsOf(const std::string& id) {
    return await(captures.readCapture({.kind = "automationCapture", .id = id}, account()));
  }
};

}  // namespace

TEST_F(SccSavedSourcesTest, WaitForTheEndOfARunAlsoWithoutANetwork) {
  const auto saved = ask();
  awaitStatus(saved, "completed");
  bool isSearching = false, isOpen = false;
  // Called before the browser's steps. The first search from here on waits on a completion that
  // nobody resolves, which keeps the second run busy; the exchange lets later searches through, so
  // the resumed run can finish. An open fails with a timeout.
  browser.beforeStep = [&](std::string step) -> Task<> {
    isOpen = step == "open";
    if (isOpen) {
      EXPECT_TRUE(network.connected());
      throw DesktopFailure::timeout();
    }
    if (step != "search" || std::exchange(isSearching, true)) co_return;
    const Completion<> never;
    co_await never.wait();
  };
  const auto next = ask();
  runUntil([&] { return isSearching; });
  const Json wish = {{"runId", saved}, {"sourceId", findingsOf(saved).at("sources").at(0).at("id")}};
  EXPECT_EQ(await(runs.sources.openSource(wish, account())), Json({{"opened", false}}));

  network.set(false);
  suspension.suspend();
  awaitStatus(next, "paused");
  findingsOf(saved);  // Whoever opens the source reads them first.
  runReady();
  network.set(true);
  await(suspension.resumeSuspendedRuns(account()));
  runUntil([&] { return isOpen; });
  EXPECT_EQ(status(next), "completed");
  // The page has its answer, so only the window can tell that nothing opened.
  runUntil([&] { return browser.shown > 0; });
}
