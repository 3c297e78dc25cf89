#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "core/json.h"
#include "desktop/row.h"

namespace velmor {

/// The screen on which a person sets how to search, and by which courts and sources to filter. Needs no
/// display.
class SCCSearchOptions {
 public:
  /// Gets the new options, and whether to filter the results that are shown at once. May end this object.
  using Apply = std::function<void(Json options, bool now)>;

  /// `options` are those of `SCCRequest::searchPayload` and may lack any; `facets` are the site's filters.
  SCCSearchOptions(const Json& options, const Json& facets, Apply apply);

  Row form();
  Row buttons();

 private:
  struct Facet {
    std::vector<std::string> path;
    std::string count;
  };
  struct Number {
    const char* key;
    const char* label;
    std::int64_t least, most;
    std::string text;
  };

  Row terms();
  Row filters();
  /// What keeps the options from being used; empty without a fault.
  std::string fault() const;
  Json options() const;

  std::string mode_, sort_, yearFrom_, yearTo_, fault_;
  bool synonyms_;
  std::vector<std::string> within_;
  std::vector<Number> numbers_;
  std::vector<Facet> facets_;
  /// Also such as the results that are shown don't have.
  std::set<std::vector<std::string>> selected_;
  Apply apply_;
};

}  // namespace velmor
