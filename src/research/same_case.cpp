#include "research/same_case.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <set>
#include <string>
#include <vector>

#include "core/text.h"

namespace velmor {
namespace {

std::set<std::string> wordsIn(std::string_view title) {
  const auto words =
      singleSpaced(replaced(lowerCased(title), "\\bv(?:/?s|ersus)?\\b|[^\\p{L}\\p{M}\\p{N}]+", " "));
  const auto all = split(words, ' ');
  std::set<std::string> some(all.begin(), all.end());
  some.erase("");
  return some;
}

/// Day, month and year, in this order.
std::vector<int> dayIn(std::string_view date) {
  constexpr auto kMonths = std::to_array<std::string_view>(
      {"jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"});
  std::vector<int> numbers;
  std::vector<int> months;
  const auto words = replaced(lowerCased(date), "[^a-z0-9]+", " ");
  for (const auto word : split(words, ' ')) {
    const auto month = std::ranges::find(kMonths, word.substr(0, 3));
    int number = 0;  // Also the one in "3rd"
    if (month != kMonths.end()) {
      months.push_back(static_cast<int>(month - kMonths.begin()) + 1);
    } else if (std::from_chars(word.begin(), word.end(), number).ec == std::errc()) {
      numbers.push_back(number);
    }
  }
  if (numbers.empty()) return {};
  if (numbers.front() > 31) std::ranges::reverse(numbers);  // "2020-01-05"
  numbers.insert(numbers.begin() + 1, months.begin(), months.end());
  return numbers;
}

}  // namespace

bool areSameParties(std::string_view one, std::string_view other) {
  const auto first = wordsIn(one);
  const auto second = wordsIn(other);
  return std::ranges::includes(first, second) || std::ranges::includes(second, first);
}

bool areDifferentDays(std::string_view one, std::string_view other) {
  const auto first = dayIn(one);
  const auto second = dayIn(other);
  return first.size() == 3 && second.size() == 3 && first != second;
}

}  // namespace velmor
