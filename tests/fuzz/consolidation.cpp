// Any results and any plan give findings of at most twenty paragraphs, and the same ones each time.

#include "research/consolidation.h"

#include <cstdlib>

#include "fuzz/json_mutation.h"

using namespace velmor;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  Json record;
  try {
    record = parseJson({reinterpret_cast<const char*>(data), size});
    record = {{"results", record.at("results")}, {"plan", record.at("plan")}};
  } catch (const Json::exception&) {
    return 0;
  }
  const auto findings = SCCRunPolicy::consolidate(record["results"], record["plan"]);
  std::size_t paragraphs = 0;
  for (const auto& source : findings) paragraphs += source["paragraphs"].size();
  if (paragraphs > 20 || paragraphs < findings.size()) std::abort();
  if (SCCRunPolicy::consolidate(record["results"], record["plan"]).dump() != findings.dump()) std::abort();
  return 0;
}
