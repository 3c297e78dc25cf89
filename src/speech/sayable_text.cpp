#include "speech/sayable_text.h"

#include <unicode/brkiter.h>
#include <unicode/rbnf.h>
#include <unicode/regex.h>
#include <unicode/translit.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <cctype>
#include <memory>
#include <stdexcept>
#include <utility>

#include "speech/readings.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestRun = 60;
// The voice needs memory and time for a whole sentence before it says the first word.
constexpr std::size_t kLongestSentence = 300;

icu::UnicodeString inLatinLetters(icu::UnicodeString text) {
  UErrorCode status = U_ZERO_ERROR;
  UParseError place;
  static const auto* const latin =
      icu::Transliterator::createInstance("Any-Latin; Latin-ASCII", UTRANS_FORWARD, place, status);
  if (latin) latin->transliterate(text);
  return text;
}

/// Never freed: the last sentence may still be prepared on a thread of its own while the program ends.
const icu::RegexPattern* compiled(const icu::UnicodeString& pattern) {
  UErrorCode status = U_ZERO_ERROR;
  const auto* const result = icu::RegexPattern::compile(pattern, 0, status);
  if (U_FAILURE(status)) throw std::logic_error("not a pattern");
  return result;
}

struct Replacement {
  const icu::RegexPattern* written;
  icu::UnicodeString said;
};

/// In turn. What is not among them is said as it is written.
std::vector<Replacement> replacements() {
  std::vector<Replacement> all;
  for (const auto& part :
       {comparisons(), datesTimesAndClauses(), multiples(), dashes(), currencies(), references(),
        slashedWords(), titles(), names(), abbreviations(), citations(), letters(), units(), listsOfNumbers(),
        amounts(), leftoverSigns(), accounts(), slashes()}) {
    for (const auto& [written, said] : part) all.push_back({compiled(written), said});
  }
  return all;
}

icu::UnicodeString inWords(icu::UnicodeString text) {
  static const auto* const all = new std::vector(replacements());
  for (const auto& [written, said] : *all) {
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<icu::RegexMatcher> matcher(written->matcher(text, status));
    text = matcher->replaceAll(said, status);
  }
  return text;
}

int valueOf(char16_t digit) { return digit == u'I' ? 1 : digit == u'V' ? 5 : digit == u'X' ? 10 : 50; }

/// The text with something else in place of each match.
icu::UnicodeString replaced(const icu::UnicodeString& text, const icu::RegexPattern& pattern,
                            icu::UnicodeString (*said)(const icu::UnicodeString& match)) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<icu::RegexMatcher> matcher(pattern.matcher(text, status));
  icu::UnicodeString all;
  while (matcher->find(status)) matcher->appendReplacement(all, said(matcher->group(status)), status);
  return matcher->appendTail(all);
}

icu::UnicodeString numberOf(const icu::UnicodeString& roman) {
  const auto capitals = icu::UnicodeString(roman).toUpper();
  int number = 0;
  for (std::int32_t i = 0; i < capitals.length(); ++i) {
    const int value = valueOf(capitals.charAt(i));
    number += i + 1 < capitals.length() && value < valueOf(capitals.charAt(i + 1)) ? -value : value;
  }
  return icu::UnicodeString::fromUTF8(std::to_string(number));
}

/// The voice would spell Order XXXIX and clause (ii). ILLEGAL and VICTIM only begin like numbers.
icu::UnicodeString withoutRomanNumbers(const icu::UnicodeString& text) {
  static const auto* const pattern = compiled(
      u"\\b(?=[IVXL]{2}|(?<=\\b(?:Order|Part|Chapter|Schedule|List) )[IVX]\\b)"
      u"(?:XL|X{1,3}|(?=[IV]))(?:IX|IV|V?I{0,3})(?<=\\w)\\b|(?<=\\()[ivx]{2,5}(?=\\))"
      // Alone they may be letters.
      u"|(?<=\\()i(?=\\)[^\\n]{0,2000}\\(ii\\))|(?<=\\()v(?=\\)[^\\n]{0,2000}\\(vi\\))");
  return replaced(text, *pattern, numberOf);
}

icu::UnicodeString spelledOut(const icu::UnicodeString& twoDigits) {
  UErrorCode status = U_ZERO_ERROR;
  static const icu::RuleBasedNumberFormat words(icu::URBNF_SPELLOUT, icu::Locale::getEnglish(), status);
  icu::UnicodeString all;
  return words.format((twoDigits.charAt(0) - u'0') * 10 + twoDigits.charAt(1) - u'0', all);
}

/// In front of another number the voice says two digits one by one: Articles 12, 15 would be 1, 2 and 15.
/// December 12, 2019 it knows.
icu::UnicodeString withRowsInWords(const icu::UnicodeString& text) {
  static const auto* const pattern =
      compiled(u"(?<![\\w.,:/$'-])[1-9]\\d(?=[,;]? \\(?\\d)(?!, (?:1[89]|20)\\d\\d\\b)");
  return replaced(text, *pattern, spelledOut);
}

/// What is left is ASCII in short runs, with single spaces between them.
std::string spoken(const icu::UnicodeString& sentence) {
  std::string said;
  std::size_t run = 0;
  for (std::int32_t i = 0; i < sentence.length(); ++i) {
    const char16_t unit = sentence.charAt(i);
    const bool visible = unit > u' ' && unit <= u'~';
    if (!visible && run > 0) said += ' ';
    run = visible ? run + 1 : 0;
    if (visible && run <= kLongestRun) said += static_cast<char>(unit);
  }
  return said;
}

void add(std::vector<std::string>& sentences, std::string said) {
  while (said.size() > kLongestSentence) {
    const auto comma = said.rfind(", ", kLongestSentence);
    const auto space = comma == std::string::npos ? said.rfind(' ', kLongestSentence) : comma + 1;
    sentences.push_back(said.substr(0, space));
    said.erase(0, space + 1);
  }
  // Nobody wants to hear of a row of asterisks.
  const bool hasWords = std::ranges::any_of(said, [](unsigned char c) { return std::isalnum(c) != 0; });
  if (hasWords) sentences.push_back(std::move(said));
}

}  // namespace

std::vector<std::string> sayableSentences(std::string_view text) {
  const auto whole = icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())});
  const auto all = withRowsInWords(inWords(withoutRomanNumbers(inLatinLetters(whole))));
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<icu::BreakIterator> breaks(
      icu::BreakIterator::createSentenceInstance(icu::Locale::getEnglish(), status));
  if (U_FAILURE(status)) throw std::runtime_error("no sentences");
  breaks->setText(all);
  std::vector<std::string> sentences;
  for (std::int32_t start = 0, end = breaks->next(); end != icu::BreakIterator::DONE;
       start = end, end = breaks->next()) {
    add(sentences, spoken(all.tempSubStringBetween(start, end)));
  }
  return sentences;
}

}  // namespace velmor
