/*
 * Collects the warnings of all results in a set, which drops repeated texts and sorts the rest,
 * and puts the count of searches before them when it falls short.
 */
#include "research/findings_warnings.h"

#include <set>
#include <string>

#include "research/record_fields.h"

namespace velmor {

Json SCCRunPolicy::warningsOn(const Json& results, std::size_t carriedOut, std::size_t planned) {
  std::set<std::string> leftOut;
  for (const Json& result : results) {
    for (const Json& warning : textsAt(result, "warnings")) leftOut.insert(warning);
  }
  Json warnings = leftOut;
  if (carriedOut < planned) {
    // Goes in front of the sorted texts: 3 carried out of 5 planned gives "3 of 5 planned searches
    // were carried out."
    warnings.insert(warnings.begin(), std::to_string(carriedOut) + " of " + std::to_string(planned) +
                                          " planned searches were carried out.");
  }
  return warnings;
}

}  // namespace velmor
