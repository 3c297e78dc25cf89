#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/json.h"

namespace velmor {

/// What a plan holds to be relevant: groups of terms, and phrases that are so on their own.
class Relevance {
 public:
  explicit Relevance(const Json& plan);

  /// How much a text tells, more for every group of which it holds a term; none when that is too little.
  /// The text comes as `normalizedQuery` gives it.
  std::optional<int> score(std::string_view normalizedText) const;

 private:
  using Phrases = std::vector<std::string>;
  std::vector<Phrases> groups_;
  Phrases anchors_;
};

}  // namespace velmor
