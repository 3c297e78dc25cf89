#include "bench/measure.h"
#include "core/worker.h"
#include "research/consolidation.h"
#include "support/loop.h"
#include "support/stalls.h"

using namespace velmor;
using namespace velmor::test;

namespace {

std::string prose(std::size_t size, std::size_t from) {
  constexpr auto kWords = std::to_array<std::string_view>(
      {"the",        "tenant", "—",      "of",        "a",     "lease",  "which", "had",  "ended",
       "held",       "over",   "“after", "notice”",   "and",   "paid",   "no",    "rent", "until",
       "possession", "§",      "was",    "delivered", "under", "decree", "."});
  std::string text;
  // Steps of a length that no number of words divides, so that few sequences repeat.
  for (std::size_t i = from; text.size() < size; i += 1 + i % 7) {
    text.append(kWords[i % kWords.size()]).append(" ");
  }
  return text;
}

/// A document with as much as a search reads of it, and headnotes as long as findings keep them.
Json match(int number) {
  const auto id = std::to_string(number);
  Json paragraphs = Json::array();
  for (std::size_t i = 0; i < 8; ++i) paragraphs.push_back({{"text", id + " " + prose(4000, i * 31)}});
  const Json blocks = std::vector<Json>(200, {{"text", prose(600, 3)}});
  const Json identity = {
      {"version", 1}, {"verified", true}, {"documentId", id}, {"citation", id}, {"key", id}};
  return {{"citation", id},
          {"metadata", {{"doi", id}, {"identity", identity}}},
          {"headnotes", {{"kind", "scc_headnotes"}, {"documentId", id}, {"blocks", blocks}}},
          {"matchingParagraphs", paragraphs}};
}

/// A run of eight searches that each read five documents, and a plan with all the terms it may have.
Json run() {
  Json results = Json::array();
  for (int query = 0; query < 8; ++query) {
    Json matches = Json::array();
    for (int i = 0; i < 5; ++i) matches.push_back(match(query * 4 + i));
    results.push_back({{"queryId", std::to_string(query)}, {"matches", matches}});
  }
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
