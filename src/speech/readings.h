#pragma once

#include <unicode/unistr.h>

#include <vector>

namespace velmor {

/// Something that the voice would say wrongly or not at all, as a regular expression, and the words for it.
struct Reading {
  icu::UnicodeString written, said;
};
using Readings = std::vector<Reading>;

// In the order in which they apply: each finds what those before it have left.
Readings comparisons();
Readings datesTimesAndClauses();
Readings multiples();
Readings dashes();
Readings currencies();
Readings references();
Readings slashedWords();
Readings titles();
Readings names();
Readings abbreviations();
Readings citations();
Readings letters();
Readings units();
Readings listsOfNumbers();
Readings amounts();
Readings leftoverSigns();
Readings accounts();
Readings slashes();

}  // namespace velmor
