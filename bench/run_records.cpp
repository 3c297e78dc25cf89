/*
 * Runs one question through eight searches with large, prepared findings and measures the time to
 * completion and the longest stall of the main loop. The plan and the matches are put in place
 * before the question is asked; a hook then hands out one list of matches per search.
 */
#include "bench/full_searches.h"
#include "bench/measure.h"
#include "runs/run_world.h"
#include "support/stalls.h"

using namespace velmor;
using namespace velmor::test;

int main() {
  RunWorld world;
  world.service.searches = 8;
  Json plan = world.service.plan();
  plan["relevance"]["anchors"] = {"possession"};
  world.service.planReply = {{"run_id", PlayedRunService::kServerID}, {"plan", std::move(plan)}};
  // 15 MB in all.
  auto found = bench::fullSearches(1760);
  world.browser.beforeStep = [&](std::string step) -> Task<> {
    if (step == "extract") {
      // With one search noted in `searched` this serves list 0, with eight list 7.
      world.browser.results["resultConsolidation"]["matches"] =
          std::move(found.at(world.browser.searched.size() - 1));
    }
    co_return;
  };

  // Summed before the run, because the hook moves the lists out of `found`.
  std::size_t size = 0;
  for (const Json& matches : found) size += matches.dump().size();
  const Stalls stalls;
  const double time = bench::millisecondsOf([&] { world.awaitStatus(world.ask(), "completed"); });
  std::printf(
      "Saving %.1f MB of findings, search by search, took %.0f ms and stopped the main loop for at most %.0f "
      "ms (goal 50)\n",
      static_cast<double>(size) / 1e6, time,
      std::chrono::duration<double, std::milli>(stalls.longest()).count());
}
