#pragma once

#include <string>
#include <vector>

#include "core/json.h"

namespace velmor {

/// A source of saved findings that the research site is to show again.
struct SCCStoredSource {
  /// Throws `DesktopFailure::unsupported` for a record that names no document.
  explicit SCCStoredSource(Json saved);

  Json record;
  std::string citation, doi;
  /// What names the judgement whatever search or document id led to it.
  std::string key;

  /// The site may list a judgement under several ids. The one it was found by comes first.
  std::vector<std::string> documentIDs() const;
  bool isDocument(const std::string& id) const;
  /// Whether the page script has opened the very judgement.
  bool isOpen(const Json& reply) const;

  /// How page commands name the document.
  Json expectedSourcePayload(const std::string& id, bool includeJudgment) const;
};

}  // namespace velmor
