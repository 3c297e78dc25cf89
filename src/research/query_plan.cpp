/*
 * Checks a plan of searches field by field and returns it as it came, or throws at the first rule
 * that it breaks. The small helpers each check one kind of field and report through `require`, so
 * every broken rule found there gives the same failure. The other task is to build requests from
 * the planned searches when a saved source has to be found again.
 */
#include "research/query_plan.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <set>

#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/text.h"
#include "research/record_fields.h"
#include "research/vocabulary.h"

namespace velmor {
namespace {

constexpr std::size_t kMostQueries = 8;
constexpr std::int64_t kFirstYear = 1700;
constexpr std::int64_t kLastYear = 2100;

struct Range {
  std::size_t least, most;
  // Both ends belong to the range.
  bool holds(std::size_t count) const { return count >= least && count <= most; }
};

void require(bool holds) {
  if (!holds) throw DesktopFailure::invalidInput();
}

template <class List>
void requireOneOf(const List& list, const Json& record, const char* key) {
  require(std::ranges::find(list, optionalText(record, key).value_or("")) != list.end());
}

/// `length` in characters.
void requireTexts(const Json& record, const char* key, Range count, Range length) {
  const auto& texts = textsAt(record, key);
  // A missing list reads as null, whose size is 0 and would pass wherever 0 is allowed. Asking for
  // an array makes the plan state even an empty list.
  require(texts.is_array() && count.holds(texts.size()));
  for (const auto& entry : texts) {
    const auto& text = entry.get_ref<const std::string&>();
    // The lower bound counts bytes and the upper one characters. That is enough, as the least
    // length asked for is 0 or 1, and a text with a byte is not empty.
    require(text.size() >= length.least && !isLongerThan(text, length.most));
  }
}

// Needs no check for an array: a missing or malformed list has size 0, and both callers ask for at
// least one entry.
const Json& requiredObjects(const Json& record, const char* key, Range count) {
  const auto& objects = objectsAt(record, key);
  require(count.holds(objects.size()));
  return objects;
}

void requireShared(const Json& shared) {
  require(optionalInteger(shared, "maxResults") == 40);
  require(optionalInteger(shared, "topDocuments") == 5);
  require(optionalInteger(shared, "maxParagraphsPerDocument") == 8);
  require(optionalText(shared, "paragraphMode") == "matches");
  // Either value will do, but the plan has to state one.
  require(optionalFlag(shared, "includeSynonyms").has_value());
  requireOneOf(SCCRunPolicy::kSortOrders, shared, "sortOrder");
  requireTexts(shared, "searchWithin", {0, 10}, {0, 500});
}

void requireRelevance(const Json& relevance) {
  requireTexts(relevance, "anchors", {0, 20}, {1, 300});
  for (const auto& group : requiredObjects(relevance, "groups", {1, 12})) {
    const auto id = optionalText(group, "id").value_or("");
    require(!id.empty() && !isLongerThan(id, 64));
    requireTexts(group, "terms", {1, 20}, {1, 200});
  }
}

// Ids must differ as written, and queries must differ after normalizing: "Bail  Act" and "bail
// act" count as the same search, so the second one fails the plan.
void requireQueries(const Json& queries) {
  std::set<std::string> ids;
  std::set<std::string> texts;
  for (const auto& query : queries) {
    require(ids.insert(DesktopPolicy::requiredString("id", query, 64)).second);
    const auto text = DesktopPolicy::requiredString("query", query, 8192);
    require(texts.insert(SCCRunPolicy::normalizedQuery(text)).second);
    requireOneOf(SCCRunPolicy::kSearchModes, query, "searchMode");
    DesktopPolicy::requiredString("intent", query, 2000);
  }
}

struct Years {
  std::optional<std::int64_t> from, to;
  bool operator==(const Years&) const = default;
};

// A missing year and a null both mean no limit on that side. Anything else must be a whole number
// from 1700 to 2100.
std::optional<std::int64_t> yearAt(const Json& record, const char* key) {
  if (!record.contains(key) || record[key].is_null()) return std::nullopt;
  const auto year = optionalInteger(record, key);
  require(year && *year >= kFirstYear && *year <= kLastYear);
  return year;
}

Years yearsOf(const Json& record) {
  const Years years{yearAt(record, "yearFrom"), yearAt(record, "yearTo")};
  // A range may be open on either side, and 2005 to 2005 is a valid single year.
  require(!years.from || !years.to || *years.from <= *years.to);
  return years;
}

}  // namespace

Json SCCRunPolicy::validatedPlan(Json plan) {
  require(optionalInteger(plan, "contract_version") == 2);
  require(optionalText(plan, "prompt_version") == "scc-keywords-v2");
  requireQueries(requiredObjects(plan, "queries", {1, kMostQueries}));

  // A missing section comes back as null rather than failing here; the checks below then refuse
  // it, because the lists they require are not in it.
  const auto& shared = objectAt(plan, "shared");
  const auto& constraints = objectAt(plan, "constraints");
  const auto& capture = objectAt(plan, "capture");
  requireShared(shared);
  requireRelevance(objectAt(plan, "relevance"));
  requireTexts(constraints, "courts", {0, 20}, {1, 200});
  requireTexts(constraints, "sources", {0, 20}, {1, 200});
  // Both sections state the years and must agree on both ends: 2000 to 2010 in one and 2000
  // without an end in the other is refused.
  require(yearsOf(shared) == yearsOf(constraints));
  require(optionalInteger(capture, "topK") == 20 && optionalInteger(capture, "maxQueries") == kMostQueries);
  return plan;
}

std::string SCCRunPolicy::normalizedQuery(std::string_view text) { return singleSpaced(lowerCased(text)); }

// Splits the searches by whether a paragraph of the source names their id, and keeps the plan's
// order within both groups. If q3 alone of q1, q2 and q3 had found it, the result is q3, q1, q2. A
// source without paragraphs leaves the order as it was.
Json SCCRunPolicy::reopenQueries(const Json& source, const Json& queries, const Json& shared) {
  std::set<std::string> matched;
  for (const auto& paragraph : objectsAt(source, "paragraphs")) {
    for (const auto& id : textsAt(paragraph, "queryIds")) matched.insert(id.get<std::string>());
  }
  Json requests = Json::array();
  Json others = Json::array();
  for (const auto& query : queries) {
    if (requests.size() + others.size() == kMostQueries) break;
    auto request = shared;
    // A field of the query replaces a shared one of the same name.
    request.update(query);
    (matched.contains(optionalText(query, "id").value_or("")) ? requests : others)
        .push_back(std::move(request));
  }
  requests.insert(requests.end(), others.begin(), others.end());
  return requests;
}

}  // namespace velmor
