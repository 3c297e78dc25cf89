/*
 * Turns loosely typed search options into a payload with a trimmed query, clamped numbers and
 * known words. The payload starts as a copy of the options, so keys that are not treated here pass
 * through as they came. A query that is blank after trimming is refused, whereas a bad limit,
 * mode, year or list is quietly replaced or dropped.
 */
#include "research/search_request.h"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "core/decimal_number.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/text.h"
#include "research/record_fields.h"
#include "research/vocabulary.h"

namespace velmor {
namespace {

// Word bounds keep "ORDER" from counting as OR, and (?s) lets the dots cross line breaks.
constexpr auto kOperators = "(?s).*\\b(AND|OR|NOT|NEAR)\\b.*";

struct Limit {
  const char* key;
  std::int64_t least, most, usual;
};
constexpr auto kLimits = std::to_array<Limit>(
    {{"maxResults", 1, 500, 40}, {"topDocuments", 0, 20, 3}, {"maxParagraphsPerDocument", 1, 50, 8}});

template <class List>
bool isOneOf(const List& list, const Json& options, const char* key) {
  return std::ranges::find(list, optionalText(options, key).value_or("")) != list.end();
}

// Text wins over a number, and both end as a number: "1950" becomes 1950. The key is erased first,
// so a year such as 1500 leaves no key behind.
void keepYear(Json& payload, const char* key) {
  auto year = optionalInteger(payload, key);
  if (const auto text = optionalText(payload, key)) year = decimalNumber(*text);
  payload.erase(key);
  if (year && SCCRequest::isYear(*year)) payload[key] = *year;
}

bool isPathList(const Json& value) { return value.is_array() && std::ranges::all_of(value, isTextList); }

}  // namespace

Json SCCRequest::searchPayload(const Json& options) {
  const auto query = trimmed(DesktopPolicy::requiredString("query", options));
  if (query.empty()) throw DesktopFailure::invalidInput();

  auto payload = options;
  payload["query"] = query;
  for (const auto& [key, least, most, usual] : kLimits) {
    // A maxResults of 900 becomes 500, and a missing one 40.
    payload[key] = std::clamp(optionalInteger(options, key).value_or(usual), least, most);
  }
  if (!isOneOf(SCCRunPolicy::kSearchModes, options, "searchMode")) {
    payload["searchMode"] = matches(query, kOperators) ? "boolean" : "allWords";
  }
  if (!isOneOf(SCCRunPolicy::kSortOrders, options, "sortOrder")) payload["sortOrder"] = "relevance";
  keepYear(payload, "yearFrom");
  keepYear(payload, "yearTo");
  // Asking for a missing key adds it as null, which fails the test and so gets the default.
  if (!isPathList(payload["facetPaths"])) payload["facetPaths"] = Json::array();
  if (!isTextList(payload["searchWithin"])) payload["searchWithin"] = Json::array();
  if (!payload["paragraphMode"].is_string()) payload["paragraphMode"] = "matches";
  return payload;
}

}  // namespace velmor
