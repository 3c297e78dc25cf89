/*
 * Turns the court and source names of a plan into paths of the site's filter tree. Wanted names
 * and offered labels are reduced to the same comparison key, so different ways of writing a court
 * meet, and a name picks the paths whose last label has its key. One name without a match ends the
 * whole call with an exception, so the caller does not get a partial list.
 */
#include "research/facet_paths.h"

#include <algorithm>
#include <array>
#include <vector>

#include "core/text.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

// The longer beginnings stand before "highcourtof" because the first match wins: tried first, it
// would turn "High Court of Judicature at Bombay" into "judicatureatbombayhighcourt" instead of
// "bombayhighcourt".
constexpr auto kHighCourtOf = std::to_array<std::string_view>(
    {"highcourtofjudicatureat", "highcourtforthestateof", "highcourtforstateof", "highcourtof"});

/// A filter of the site, with the comparison key of every label.
struct Facet {
  // Points into the caller's list, which must outlive the facet.
  const Json* path;
  std::vector<std::string> keys;

  /// Nothing of a name in another script remains in its key.
  bool isNamed(const std::string& name, const std::string& key) const {
    return key.empty() ? path->back() == name : keys.back() == key;
  }
  bool isForeign() const {
    // Looks only at the labels above the last one. There must be at least one key, which `choose`
    // checks first.
    return std::any_of(keys.begin(), keys.end() - 1,
                       [](const std::string& key) { return key.starts_with("foreign"); });
  }
};

std::vector<Facet> facetsIn(const Json& list) {
  std::vector<Facet> facets;
  for (const auto& entry : list) {
    const auto& path = textsAt(entry, "path");
    if (path.is_null()) continue;
    facets.push_back({&path, {}});
    for (const auto& label : path) {
      facets.back().keys.push_back(SCCRunPolicy::normalizedCourt(label.get_ref<const std::string&>()));
    }
  }
  return facets;
}

void choose(const std::string& name, bool isCourt, const std::vector<Facet>& facets, Json& chosen) {
  const auto key = SCCRunPolicy::normalizedCourt(name);
  bool found = false;
  for (const auto& facet : facets) {
    if (facet.keys.empty() || !facet.isNamed(name, key) || (isCourt && facet.isForeign())) continue;
    found = true;
    // Two names can share a key, such as "SC" and "Supreme Court of India"; their path is still
    // added once.
    if (std::ranges::find(chosen, *facet.path) == chosen.end()) chosen.push_back(*facet.path);
  }
  if (!found) throw SCCExecutionFailure(SCCExecutionFailure::Kind::noMatchingSources);
}

}  // namespace

Json SCCRunPolicy::facetPaths(const Json& constraints, const Json& facets) {
  const auto& courts = textsAt(constraints, "courts");
  const auto& sources = textsAt(constraints, "sources");
  Json chosen = Json::array();
  if (courts.empty() && sources.empty()) return chosen;

  const auto offered = facetsIn(facets);
  if (offered.empty()) throw SCCExecutionFailure(SCCExecutionFailure::Kind::parserChanged);
  for (const auto& court : courts) choose(court, true, offered, chosen);
  for (const auto& source : sources) choose(source, false, offered, chosen);
  return chosen;
}

std::string SCCRunPolicy::normalizedCourt(std::string_view name) {
  constexpr std::string_view kShort = "hc";
  auto key = replaced(replaced(lowerCased(name), "&", "and"), "[^a-z0-9]", "");
  if (key == "supremecourtofindia" || key == "sc") return "supremecourt";
  // "Delhi HC" becomes "delhihighcourt", as "High Court of Delhi" does below. A bare "hc" stays,
  // since nothing in it tells which court.
  if (key.ends_with(kShort) && key != kShort)
    key.replace(key.size() - kShort.size(), kShort.size(), "highcourt");
  for (const auto prefix : kHighCourtOf) {
    if (key.starts_with(prefix) && key != prefix) return key.substr(prefix.size()) + "highcourt";
  }
  return key;
}

}  // namespace velmor
