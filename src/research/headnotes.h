#pragma once

#include <cstddef>
#include <optional>
#include <string>

#include "core/json.h"

namespace velmor::SCCRunPolicy {

/// The editors' summary of a judgement, as findings keep it.
struct HeadnoteBlocks {
  Json record;
  /// Of all its texts together.
  std::size_t characters = 0;
};

/// What the page script read, shortened to a bearable length; none unless it is well formed and belongs to
/// the document.
std::optional<HeadnoteBlocks> headnoteBlocks(const Json& headnotes, const std::string& documentID);

}  // namespace velmor::SCCRunPolicy
