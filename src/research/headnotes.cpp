/*
 * Checks that the headnotes have the right kind and document, then copies their texts in order
 * until the limit of characters is used up. The new record says whether anything was cut, here or
 * before.
 */
#include "research/headnotes.h"

#include "core/text.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

constexpr std::size_t kMostBlocks = 200;
constexpr std::size_t kMostCharacters = 120'000;
constexpr auto kKind = "scc_headnotes";

}  // namespace

std::optional<SCCRunPolicy::HeadnoteBlocks> SCCRunPolicy::headnoteBlocks(const Json& headnotes,
                                                                         const std::string& documentID) {
  const auto& blocks = objectsAt(headnotes, "blocks");
  if (optionalText(headnotes, "kind") != kKind || optionalText(headnotes, "documentId") != documentID ||
      blocks.size() > kMostBlocks) {
    return std::nullopt;
  }
  bool truncated = optionalFlag(headnotes, "truncated").value_or(false);
  std::size_t characters = 0;
  Json kept = Json::array();
  for (const auto& block : blocks) {
    const auto text = optionalText(block, "text").value_or("");
    if (text.empty()) continue;
    // The difference can't fall below zero, because a beginning has at most as many characters as
    // are left. After 119,990 characters, a text of 50 keeps its first 10 and sets `truncated`;
    // the next text that isn't empty gets nothing and ends the loop.
    const auto beginning = firstCharacters(text, kMostCharacters - characters);
    truncated = truncated || beginning.size() < text.size();
    if (beginning.empty()) break;
    characters += characterCount(beginning);
    // Counts the kept blocks, so a skipped empty one leaves no gap in the numbers.
    kept.push_back({{"ordinal", kept.size() + 1}, {"text", beginning}});
  }
  if (kept.empty()) return std::nullopt;
  return HeadnoteBlocks{
      {{"kind", kKind}, {"documentId", documentID}, {"blocks", std::move(kept)}, {"truncated", truncated}},
      characters};
}

}  // namespace velmor
