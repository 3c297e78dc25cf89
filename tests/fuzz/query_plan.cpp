// A plan either is refused, or can be followed.

#include "research/query_plan.h"

#include <cstdlib>

#include "core/desktop_failure.h"
#include "fuzz/json_mutation.h"

using namespace velmor;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  Json plan;
  try {
    plan = SCCRunPolicy::validatedPlan(parseJson({reinterpret_cast<const char*>(data), size}));
  } catch (const DesktopFailure&) {
    // A refusal is a good answer; only an accepted plan goes on to be followed.
    return 0;
  } catch (const Json::exception&) {
    return 0;
  }
  const Json source = {{"paragraphs", {{{"queryIds", {"q2"}}}}}};
  // The source names q2 whether or not the plan has such a query, and there must still be one
  // request for each planned query.
  const auto requests = SCCRunPolicy::reopenQueries(source, plan["queries"], plan["shared"]);
  if (requests.size() != plan["queries"].size()) std::abort();
  return 0;
}
