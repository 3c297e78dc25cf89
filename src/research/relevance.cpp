#include "research/relevance.h"

#include <algorithm>
#include <utility>

#include "core/text.h"
#include "research/query_plan.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

/// Reports print "workmen’s" and "non‑payment" with signs that nobody types.
std::string typed(std::string_view text) {
  return replaced(replaced(text, "[\\u2018\\u2019\\u02bc]", "'"), "[\\u2010-\\u2014]", "-");
}

/// The same for "498A" and "498-A", and for "CrPC" and "Cr.P.C.", but not for "S138" and "S.138".
std::string joined(std::string_view text) {
  return replaced(text,
                  "-"
                  // "Cr.P.C", but not "W.P.No.7"
                  "|(?<=(?<!\\p{L})\\p{L}{1,2})\\.(?=(?!no)\\p{L}{1,2}(?!\\p{L}))"
                  // "Cr. P. C"
                  "|(?<=(?<!\\p{L})\\p{L}{1,2})\\. (?=\\p{L}\\.)"
                  // The last one
                  "|(?<=\\. ?\\p{L})\\.(?![\\p{L}\\p{N}])",
                  "");
}

std::vector<std::string> phrasesAt(const Json& record, const char* key) {
  std::vector<std::string> phrases;
  for (const auto& text : textsAt(record, key)) {
    phrases.push_back(typed(SCCRunPolicy::normalizedQuery(text.get_ref<const std::string&>())));
    if (auto other = joined(phrases.back()); other != phrases.back()) phrases.push_back(std::move(other));
  }
  // One of white space alone would stand between any two words.
  std::erase(phrases, "");
  return phrases;
}

bool isPlain(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); }

/// Whether the phrase stands in the text, and not within a longer word.
bool contains(std::string_view text, const std::string& phrase) {
  for (auto at = text.find(phrase); at != std::string_view::npos; at = text.find(phrase, at + 1)) {
    const auto end = at + phrase.size();
    if ((at == 0 || !isPlain(text[at - 1])) && (end == text.size() || !isPlain(text[end]))) return true;
  }
  return false;
}

bool containsAny(std::string_view text, const std::vector<std::string>& phrases) {
  return std::ranges::any_of(phrases, [&](const std::string& phrase) { return contains(text, phrase); });
}

}  // namespace

Relevance::Relevance(const Json& plan) {
  const auto& relevance = objectAt(plan, "relevance");
  for (const auto& group : objectsAt(relevance, "groups")) {
    if (textsAt(group, "terms").is_array()) groups_.push_back(phrasesAt(group, "terms"));
  }
  anchors_ = phrasesAt(relevance, "anchors");
}

std::optional<int> Relevance::score(std::string_view normalizedText) const {
  auto text = typed(normalizedText);
  text += '\n' + joined(text);
  const auto holds = [&](const Phrases& phrases) { return containsAny(text, phrases); };
  const int matched = static_cast<int>(std::ranges::count_if(groups_, holds));
  const bool anchored = holds(anchors_);
  const int needed = groups_.size() >= 2 ? 2 : 1;
  if (matched < needed && !anchored) return std::nullopt;
  return 10 * matched + (anchored ? 5 : 0);
}

}  // namespace velmor
