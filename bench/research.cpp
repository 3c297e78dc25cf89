/*
 * Times how long it takes a worker to consolidate the results of eight searches, and how long the
 * main loop stands still meanwhile. `run` builds one input, which twenty rounds share read-only.
 * The printed time is their median, while one stall watch spans all rounds and gives the worst of
 * them.
 */
#include "bench/full_searches.h"
#include "bench/measure.h"
#include "core/worker.h"
#include "research/consolidation.h"
#include "support/loop.h"
#include "support/stalls.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// Eight searches with headnotes as long as findings keep them, and a plan with all the terms it may have.
Json run() {
  Json results = Json::array();
  for (const Json& matches : bench::fullSearches(600)) {
    results.push_back({{"queryId", std::to_string(results.size())}, {"matches", matches}});
  }
  // Twenty terms, nineteen of them alike, fill each of the twelve groups and the anchors: 13 lists
  // with 260 terms.
  std::vector<std::string> terms(19, "easement by prescription");
  terms.emplace_back("possession");
  const Json groups = std::vector<Json>(12, {{"id", "g"}, {"terms", terms}});
  return {{"runs", results}, {"plan", {{"relevance", {{"groups", groups}, {"anchors", terms}}}}}};
}

}  // namespace

int main() {
  const auto record = std::make_shared<const Json>(run());
  Stalls stalls;
  std::vector<double> times;
  for (int i = 0; i < 20; ++i) {
    times.push_back(bench::millisecondsOf([&] {
      const auto findings = await(
          onWorker([record] { return SCCRunPolicy::consolidate(record->at("runs"), record->at("plan")); }));
      if (findings.empty()) std::abort();
    }));
  }
  std::printf(
      "Consolidating eight full searches took %.0f ms and stopped the main loop for at most %.0f ms (goal "
      "50)\n",
      bench::median(times), std::chrono::duration<double, std::milli>(stalls.longest()).count());
}
