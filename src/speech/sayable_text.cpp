#include "speech/sayable_text.h"

#include <unicode/brkiter.h>
#include <unicode/regex.h>
#include <unicode/translit.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <cctype>
#include <memory>
#include <stdexcept>
#include <utility>

namespace velmor {
namespace {

constexpr std::size_t kLongestRun = 60;
// The voice needs memory and time for a whole sentence before it says the first word.
constexpr std::size_t kLongestSentence = 300;

/// In turn. What is not in the list is said as it is written.
const std::vector<std::pair<const char16_t*, const char16_t*>>& readings() {
  static const std::vector<std::pair<const char16_t*, const char16_t*>> table = {
      // Neither the voice nor what follows here would say these.
      {u"≠", u" is not equal to "},
      {u"\\+/-\\s?(?=\\d)", u"plus or minus "},  // Also what became of its sign.
      {u"(?<=\\d)\\s?\\*\\s?(?=\\d)", u" times "},
      {u"≥|(?<![-=<>])>=(?=\\s?\\d)", u" at least "},
      {u"≤|(?<![-=<>])<=(?=\\s?\\d)", u" at most "},
      {u"(?<![-=<>])>(?=\\s?(?:Rs|[$£€\\d]))", u" more than "},
      {u"(?<![-=<>])<(?=\\s?(?:Rs|[$£€\\d]))", u" less than "},
      // 31-12-2023, 2023-12-31 and 31.12.2023 are neither digits one by one nor decimals.
      {u"(?<![\\d-])(\\d{4}|\\d{1,2})-(\\d{1,2})-(?=\\d{2}(?:\\d{2})?(?![\\d-]))", u"$1/$2/"},
      {u"(?<![\\d.])(\\d{1,2})\\.(\\d{1,2})\\.(?=\\d{4}(?!\\d))", u"$1/$2/"},
      {u"(?<=\\d)\\.(?=\\d{1,3}(?:\\.\\d|\\())", u" point "},  // It drops dots of clause 12.3.1 and 3.1(a).
      {u"(?<=\\b\\d{1,2})\\.(?=\\d{2}(?:\\s?(?:-|to)\\s?\\d{1,2}[.:]\\d{2})?\\s?[AaPp]\\.?[Mm]\\b)", u":"},
      {u"(?<=\\d)\\s?bn\\b", u" billion"},
      {u"(?<=\\d)\\s?mn\\b", u" million"},
      {u"((?:[$£€]|USD|GBP|EUR)\\s?\\d[\\d.,-]*)\\s?B\\b", u"$1 billion"},
      {u"((?:[$£€]|USD|GBP|EUR)\\s?\\d[\\d.,-]*)\\s?[mM]\\b", u"$1 million"},
      // The voice knows that 10-20 is a range, but not 10,000-20,000, 316-320, 10%-20%, £10-£20 or 2019-20.
      {u"(?<![\\d-])(\\d{3})-(?=\\d{3}(?![\\d-]))", u"$1 to "},
      {u"(?<=[,./:]\\d{1,4}|[$£€¥]\\d{1,9}|%|\\])-(?=\\[?\\d)|(?<=\\))-(?=\\()", u" to "},
      // Of 3 - 5 years it says "three five". Section 5 - 30 days and 1 - 4 - 2020 are no ranges.
      {u"(?<=\\d)(?<!(?:Section|Article|Rule|Clause| -) \\d{1,4}|\\b0\\d{1,4}) - (?=\\d++(?! - ))", u" to "},
      {u"(?<=(?:Rs\\.?\\s?|[$£€¥])[\\d,.]{1,15}(?:\\s(?:[mb]illion|lakh|crore))?)\\s?-\\s?"
       u"(?=Rs|(?:US)?[$£€¥])",
       u" to "},
      // A debt is no balance.
      {u"(?<![\\w.)%])-(?=(?:Rs\\.?\\s?|[$£€¥])\\d|\\d{1,3},\\d)|\\(-\\)(?=\\s?\\d)", u"minus "},
      {u"\\b(19|20)(\\d\\d)-(?!00)(?=\\d\\d(?![\\d-]))", u"$1$2-$1"},
      {u"(?:\\bUS)?\\$\\s?(?=\\d)", u"\\$"},
      {u"(?<=\\d)\\s?[Cc]rs?\\b(?!\\.? ?(?:LJ|App|P))(?:\\.(?! [A-Z]))?", u" crore"},
      {u"\\s?L\\b(?<=Rs\\.?\\s?[\\d.,]{1,9}\\s?L)", u" lakh"},
      {u"(?<=[$£€]\\s?\\d{1,3})k\\b", u",000"},
      {u"\\bRs\\.?\\s*(?=\\d)", u"rupees "},  // Also what became of its sign.
      {u"£\\s*", u"pounds "},
      {u"€\\s*", u"euros "},
      {u"¥\\s*", u"yen "},
      {u"§+\\s*", u"section "},
      // Otherwise Appeal No. 5 is a refusal, and a sentence may end before the number.
      {u"(?<!\\? )\\b[Nn][oO]\\.\\s?(?=(?:[A-Z]{1,4}[-/]?)?\\d)", u"number "},
      {u"\\b[Nn](?:os|OS)\\.\\s?(?=\\d)", u"numbers "},
      {u"\\bArts?\\.\\s?(?=\\d)", u"Article "},
      {u"\\b[Uu]/[Ss]{1,2}\\.?\\s?(?=\\d)", u"under section "},
      {u"(?<![A-Z]\\.)\\b(?:[Ss]ecs?|[Ss]{1,2})\\.\\s?(?=\\d)|(?<!['\\w])ss? (?=\\d)", u"section "},
      {u"\\b[Cc]l\\.\\s?(?=[\\d(])", u"clause "},
      {u"\\b([Pp]aras?|rr?|Jan|Feb|Mar|Apr|Aug|Sept?|Oct|Nov|Dec)\\.(?= ?\\d)", u"$1 "},
      {u"(?<![A-Z]\\.)\\b[Pp]{1,2}\\.\\s?(?=\\d)", u"page "},
      {u"\\b[Rr]/w\\.?(?= )", u"read with"},
      {u"\\b[Ss]/[oO]\\b\\.?", u"son of"},
      {u"\\b[Dd]/[oO]\\b\\.?", u"daughter of"},
      {u"\\b[Ww]/[oO]\\b\\.?(?= (?:[A-Z]|late\\b))", u"wife of"},
      {u"\\bw/o\\b", u"without"},
      {u"\\b[Rr]/[oO]\\b\\.?", u"resident of"},
      {u"\\bw\\.e\\.f\\.", u"with effect from"},
      {u"\\b[Vv]/?[Ss]\\b\\.?", u"versus"},
      // With the full stop a sentence would end there, and the voice say "drive" and "street".
      {u"\\b(Dr|St|Mr|Mrs|Ms|Smt|Sh|Shri|Sri|Prof|Adv|Hon|M/s|v)\\.(?= [A-Z])", u"$1"},
      // Letter by letter otherwise.
      {u"\\bMs(?= [A-Z])", u"Miz"},
      {u"\\bSmt(?= [A-Z])", u"Shrimati"},
      {u"\\bSh(?= [A-Z])", u"Shri"},
      {u"\\bAdv(?= [A-Z])", u"Advocate"},
      {u"\\bM/s(?= [A-Z])", u"Messrs"},
      {u"\\bHon'?ble\\b", u"Honourable"},
      {u"\\bLd\\b\\.?", u"Learned"},
      {u"\\bSr\\b\\.?(?= [A-Z])", u"Senior"},
      {u"\\bAdv\\.(?= [a-z])", u"Advocate"},
      {u"\\bGovt\\b(?:\\.(?! [A-Z]))?", u"Government"},
      {u"\\bAddl\\b\\.?", u"Additional"},
      {u"\\bRetd\\b\\.?", u"Retired"},
      {u"\\bdt\\b\\.?", u"dated"},
      {u"\\b[Rr]egd\\b\\.?", u"registered"},
      {u"\\bSch\\.(?= [\\dIVX])", u"Schedule"},
      {u"\\bCorpn\\b(?:\\.(?! [A-Z]))?", u"Corporation"},
      {u"\\bCo\\.(?= (?:Ltd|Pvt|\\(P\\)|v\\b))|(?<=& )Co\\b\\.?", u"Company"},
      {u"\\bPvt\\b\\.?", u"Private"},
      {u"\\bLtd\\b(?:\\.(?! [A-Z]))?", u"Limited"},
      {u"\\bAnr\\b(?:\\.(?! [A-Z]))?", u"another"},
      {u"\\bOrs\\b(?:\\.(?! [A-Z]))?", u"others"},
      {u"\\bCrl?\\.\\s?(?=[AMRW]\\.|App)", u"Criminal "},
      {u"\\bCr\\.?\\s?P\\.?\\s?C\\b(?:\\.(?! [A-Z]))?", u"C R P C"},
      {u"\\bAIR(?= \\d{4})", u"A.I.R,"},
      // It takes these for states and a saint: Iowa for section 80-IA, Alaska for AK Gopalan.
      {u"(?=[A-Z]{1,2}\\b)(?<=\\d-?(?!ST|ND|RD|TH)[A-Z]{1,2})", u"."},
      {u"(?<=\\d)-?(?=[A-Z]\\.[A-Z])", u" "},
      {u"\\bSC/ST\\b", u"S.C, S.T"},
      {u"\\b(?=(?:A[CKZ]|CA|FL|GA|I[AD]|KS|M[DI]|NV|PA|SC)\\b)([A-Z])", u"$1."},
      // The dot of an initial ends no sentence. Between two letters it has them said one by one.
      {u"\\b([A-Z])\\. ?(?![AI](?: [a-z]|'))(?=[A-Z]\\b)", u"$1."},
      {u"(?<=\\b[A-Z])\\.(?= "
       u"?(?!(?:The|In|It|He|She|We|They|This|That|On|But|If|At|As|By|For|No|There)\\b)[A-Z][a-z])",
       u""},
      {u"(?<=[A-Z]\\.[A-Z])\\.(?= \\d)", u","},
      // Otherwise it reads the numbers of a row of citations as one.
      {u"(?<=\\d); ?(?=\\(?\\d)", u";\n"},
      {u"\\b(k?m|ft)²", u"sq $1"},
      {u"\\bsq\\.?\\s?m\\b", u"square metres"},
      {u"\\bsq\\.?\\s?km\\b", u"square kilometres"},
      {u"\\bsq\\.?\\s?ft\\b(?:\\.(?! [A-Z]))?", u"square feet"},
      {u"(?<=\\d)\\s?km\\b", u" kilometres"},
      {u"(?<=\\d)\\s?kg\\b", u" kilograms"},
      {u"(?<=\\d)\\s?hrs\\b", u" hours"},
      {u"(?<=\\d)\\s?yrs\\b", u" years"},
      // Sections 147,148,149 and paras 101,102 are no amounts.
      {u",(?=\\d)(?<=\\b(?:[Ss]ections?|[Aa]rticles?|[Pp]ara(?:graph)?s|[Pp]ages|[Rr]ules|numbers) "
       u"[\\d,]{1,60})",
       u", "},
      // The voice takes only 500,000 for an amount, not 500000 and not 5,00,000/-.
      {u"(?<=(?:rupees|pounds|euros) \\d{1,9})(?=\\d{3}(?!\\d))", u","},
      {u"(?<=\\d)(?=\\d{3}\\s?/-)", u","},
      {u"(?<=\\d)\\s?/-(?!\\d)", u""},
      {u"(?<=\\d),(?=(?:\\d{2,3},){1,4}\\d{3}(?!\\d))", u""},
      {u"(?<=\\d)(?=(?:\\d{3}){1,4},\\d{3}(?!\\d))", u","},
      {u"(?<=,\\d{3})(?=[^\\s\\d.,;:!?)\\]\"'%-])(?!th)", u" "},
      // In front of these it says the comma of dollars as a digit.
      {u"(?<=\\$[\\d,]{1,15}),(?=[\\d,]+(?:\\.\\d{3}|(?:\\.\\d+)?\\s[a-z]+illion))", u""},
      // The voice says each sign of a form's empty line, which can take a minute.
      {u"[_*=#~|^<>/\\\\](?:[\\s-]*+[_*=#~|^<>/\\\\])++", u" "},
      // What is left of a table's lines and of words set off with asterisks, which it would name.
      {u"\\|", u","},
      {u"[*~^]", u""},
      {u"(?<=\\d/\\d)(?:rd|th)\\b", u""},  // 1/3rd
      // Accounts and telephones, not billions.
      {u"(?=\\d)(?<=\\b(?=\\d{9,18}\\b)\\d{1,17})", u" "},
      // Appeal 5/2020, Articles 226/227 and section 25/27 are no fractions.
      {u"(?<![\\d/])(\\d{2,9})/(?=\\d{2}(?![\\d/]))", u"$1 slash "},
      {u"(?<![\\d/])(\\d{1,9})/(?=\\d{3,4}(?![\\d/]))", u"$1 slash "},
  };
  return table;
}

icu::UnicodeString inLatinLetters(icu::UnicodeString text) {
  UErrorCode status = U_ZERO_ERROR;
  UParseError place;
  static const auto* const latin =
      icu::Transliterator::createInstance("Any-Latin; Latin-ASCII", UTRANS_FORWARD, place, status);
  if (latin) latin->transliterate(text);
  return text;
}

icu::UnicodeString inWords(icu::UnicodeString text) {
  for (const auto& [pattern, reading] : readings()) {
    UErrorCode status = U_ZERO_ERROR;
    icu::RegexMatcher matcher(pattern, text, 0, status);
    text = matcher.replaceAll(reading, status);
  }
  return text;
}

int valueOf(char16_t digit) { return digit == u'I' ? 1 : digit == u'V' ? 5 : digit == u'X' ? 10 : 50; }

/// The voice would spell Order XXXIX and clause (ii). ILLEGAL and VICTIM only begin like numbers.
icu::UnicodeString withoutRomanNumbers(const icu::UnicodeString& text) {
  UErrorCode status = U_ZERO_ERROR;
  icu::RegexMatcher numbers(
      u"\\b(?=[IVXL]{2}|(?<=\\b(?:Order|Part|Chapter|Schedule|List) )[IVX]\\b)"
      u"(?:XL|X{1,3}|(?=[IV]))(?:IX|IV|V?I{0,3})(?<=\\w)\\b|(?<=\\()[ivx]{2,5}(?=\\))",
      text, 0, status);
  icu::UnicodeString all;
  while (numbers.find(status)) {
    const auto roman = numbers.group(status).toUpper();
    int number = 0;
    for (std::int32_t i = 0; i < roman.length(); ++i) {
      const int value = valueOf(roman.charAt(i));
      number += i + 1 < roman.length() && value < valueOf(roman.charAt(i + 1)) ? -value : value;
    }
    numbers.appendReplacement(all, icu::UnicodeString::fromUTF8(std::to_string(number)), status);
  }
  return numbers.appendTail(all);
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
  const auto all = inWords(withoutRomanNumbers(inLatinLetters(whole)));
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
