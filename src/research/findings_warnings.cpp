#include "research/findings_warnings.h"

#include <algorithm>
#include <set>
#include <string>

#include "research/record_fields.h"

namespace velmor {

std::size_t SCCRunPolicy::carriedOut(const Json& results) {
  return std::ranges::count_if(results,
                               [](const Json& result) { return optionalFlag(result, "skipped") != true; });
}

Json SCCRunPolicy::warningsOn(const Json& results, std::size_t planned) {
  std::set<std::string> leftOut;
  for (const Json& result : results) {
    for (const Json& warning : textsAt(result, "warnings")) leftOut.insert(warning);
  }
  Json warnings = leftOut;
  const auto count = carriedOut(results);
  if (count < planned) {
    warnings.insert(warnings.begin(), std::to_string(count) + " of " + std::to_string(planned) +
                                          " planned searches were carried out.");
  }
  return warnings;
}

}  // namespace velmor
