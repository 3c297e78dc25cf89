/*
 * Picks the paragraphs worth showing, at most 20. Those below half of the best score drop out, the
 * rest lose score for wording that other sources share, and the sorted list is dealt so that the
 * best paragraph of each source comes before any second one. The result points into the given
 * `Found`, which must outlive it unchanged.
 */
#include <algorithm>
#include <functional>
#include <string_view>
#include <tuple>
#include <unordered_map>

#include "research/found_paragraphs.h"

namespace velmor {
namespace {

constexpr std::size_t kMostParagraphs = 20;
constexpr double kWorstToBest = 0.5;

using Shingles = std::vector<std::size_t>;

/// A hash for every three words that follow each other, each once. Words stand between single spaces.
Shingles shinglesOf(std::string_view text) {
  // The window moves on by one word: "a b c d" gives "a b c" and "b c d". A text of fewer than
  // three words gives nothing.
  Shingles shingles;
  std::size_t first = 0;
  std::size_t second = text.find(' ');
  while (second != std::string_view::npos) {
    const auto third = text.find(' ', second + 1);
    if (third == std::string_view::npos) break;
    // After the last word there is no space, so the end of the text takes its place.
    const auto end = std::min(text.find(' ', third + 1), text.size());
    shingles.push_back(std::hash<std::string_view>()(text.substr(first, end - first)));
    first = second + 1;
    second = third;
  }
  // Only equal neighbours are removed by unique, so the hashes must be sorted first.
  std::ranges::sort(shingles);
  shingles.erase(std::ranges::unique(shingles).begin(), shingles.end());
  return shingles;
}

struct Candidate {
  const FoundParagraph* paragraph;
  Shingles shingles;
  double score;

  /// Smaller for a better one; never the same for two.
  auto place() const { return std::tuple(-score, -paragraph->score, std::string_view(paragraph->id)); }
};

std::vector<Candidate> candidatesIn(const Found& found) {
  std::vector<Candidate> candidates;
  double best = 0;
  for (const auto& [id, paragraph] : found.paragraphs) best = std::max(best, paragraph.score);
  for (const auto& [id, paragraph] : found.paragraphs) {
    // With a best score of 10, a paragraph with 5 stays and one with 4.9 goes.
    if (paragraph.score < best * kWorstToBest) continue;
    candidates.push_back({&paragraph, shinglesOf(paragraph.normalizedText), paragraph.score});
  }
  return candidates;
}

/// Wording that several judgements share tells less.
void favourNovelty(std::vector<Candidate>& candidates) {
  constexpr std::string_view kSeveral;
  std::unordered_map<std::size_t, std::string_view> sources;
  for (const auto& [paragraph, shingles, score] : candidates) {
    for (const auto shingle : shingles) {
      const auto [known, isNew] = sources.try_emplace(shingle, paragraph->sourceID);
      // Once marked as shared, a shingle stays so, because the mark differs from the sources that
      // come after.
      if (known->second != paragraph->sourceID) known->second = kSeveral;
    }
  }
  for (auto& [paragraph, shingles, score] : candidates) {
    const auto own = std::ranges::count_if(shingles, [&](auto shingle) { return !sources[shingle].empty(); });
    // At least 1, so that a paragraph without shingles does not divide by zero; its factor is then
    // 0.6.
    const auto all = static_cast<double>(std::max<std::size_t>(shingles.size(), 1));
    // The factor runs from 0.6 to 1. With 1 of 4 shingles its own, a score of 10 becomes 7.
    score *= 0.6 + 0.4 * (static_cast<double>(own) / all);
  }
}

}  // namespace

std::vector<const FoundParagraph*> selected(const Found& found) {
  auto candidates = candidatesIn(found);
  favourNovelty(candidates);
  std::ranges::sort(candidates, std::less(), &Candidate::place);
  std::vector<const FoundParagraph*> best;
  std::vector<const FoundParagraph*> others;
  // The candidates are sorted by now, so the first of a source is its best: A1, A2, B1 becomes A1,
  // B1, A2.
  std::set<std::string_view> led;
  for (const auto& [paragraph, shingles, score] : candidates) {
    (led.insert(paragraph->sourceID).second ? best : others).push_back(paragraph);
  }
  best.insert(best.end(), others.begin(), others.end());
  best.resize(std::min(best.size(), kMostParagraphs));
  return best;
}

}  // namespace velmor
