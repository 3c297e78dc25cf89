#pragma once

#include <cstddef>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "core/json.h"

namespace velmor {

/// A paragraph that searches have found, perhaps several times.
struct FoundParagraph {
  /// As findings show it, without what the fields below tell.
  Json record;
  std::string id, sourceID, normalizedText;
  std::set<std::string> queryIDs;
  double score = 0;
};

/// A judgement to which such paragraphs belong.
struct FoundSource {
  Json record;
  std::set<std::string> documentIDs;
  std::size_t headnoteCharacters = 0;
};

/// Both by their ids.
struct Found {
  std::map<std::string, FoundParagraph> paragraphs;
  std::map<std::string, FoundSource> sources;
};

/// The paragraphs that tell most, best first: close to the best score, with at least one of a judgement
/// before a second one of any, and rather with wording that stands in no other judgement.
std::vector<const FoundParagraph*> selected(const Found& found);

}  // namespace velmor
