#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "core/json.h"

namespace velmor::bench {

inline std::string prose(std::size_t size, std::size_t from) {
  constexpr auto kWords = std::to_array<std::string_view>(
      {"the",        "tenant", "—",      "of",        "a",     "lease",  "which", "had",  "ended",
       "held",       "over",   "“after", "notice”",   "and",   "paid",   "no",    "rent", "until",
       "possession", "§",      "was",    "delivered", "under", "decree", "."});
  std::string text;
  // Steps of a length that no number of words divides, so that few sequences repeat.
  for (std::size_t i = from; text.size() < size; i += 1 + i % 7) {
    text.append(kWords[i % kWords.size()]).append(" ");
  }
  return text;
}

/// What eight searches find that each read five documents as long as a search reads them, with 200 headnotes
/// of so many bytes.
inline std::vector<Json> fullSearches(std::size_t headnote) {
  const auto match = [blocks = Json(std::vector<Json>(200, {{"text", prose(headnote, 3)}}))](int number) {
    const auto id = std::to_string(number);
    Json paragraphs = Json::array();
    for (std::size_t i = 0; i < 8; ++i) paragraphs.push_back({{"text", id + " " + prose(4000, i * 31)}});
    const Json identity = {
        {"version", 1}, {"verified", true}, {"documentId", id}, {"citation", id}, {"key", id}};
    return Json{{"citation", id},
                {"metadata", {{"doi", id}, {"identity", identity}}},
                {"headnotes", {{"kind", "scc_headnotes"}, {"documentId", id}, {"blocks", blocks}}},
                {"matchingParagraphs", paragraphs}};
  };
  std::vector<Json> searches;
  for (int query = 0; query < 8; ++query) {
    Json matches = Json::array();
    for (int i = 0; i < 5; ++i) matches.push_back(match(query * 4 + i));
    searches.push_back(std::move(matches));
  }
  return searches;
}

}  // namespace velmor::bench
