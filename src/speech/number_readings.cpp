#include "speech/readings.h"

namespace velmor {

Readings datesTimesAndClauses() {
  return {
      // 31-12-2023, 2023-12-31 and 31.12.2023 are neither digits one by one nor decimals.
      {u"(?<![\\d-])(\\d{4}|\\d{1,2})-(\\d{1,2})-(?=\\d{2}(?:\\d{2})?(?![\\d-]))", u"$1/$2/"},
      {u"(?<![\\d.])(\\d{1,2})\\.(\\d{1,2})\\.(?=\\d{4}(?!\\d))", u"$1/$2/"},
      {u"(?<=\\d)\\.(?=\\d{1,3}(?:\\.\\d|\\())", u" point "},  // It drops dots of clause 12.3.1 and 3.1(a).
      {u"(?<=\\b\\d{1,2})\\.(?=\\d{2}(?:\\s?(?:-|to)\\s?\\d{1,2}[.:]\\d{2})?\\s?[AaPp]\\.?[Mm]\\b)", u":"},
  };
}

Readings multiples() {
  return {
      {u"(?<=\\d)\\s?bn\\b", u" billion"},
      {u"(?<=\\d)\\s?mn\\b", u" million"},
      {u"((?:[$£€]|USD|GBP|EUR)\\s?\\d[\\d.,-]*)\\s?B\\b", u"$1 billion"},
      {u"((?:[$£€]|USD|GBP|EUR)\\s?\\d[\\d.,-]*)\\s?[mM]\\b", u"$1 million"},
  };
}

Readings dashes() {
  return {
      {u"(?<=\\d)(?:/-)?\\s-\\s(?=(?:Rs\\.?\\s?|[$£€¥])?\\d[\\d,.]*(?:/-)?(?: - \\d+)*\\s?=)", u" minus "},
      {u"(Rs\\.?|[$£€¥])\\s?\\(-\\)\\s?(?=\\d)", u"minus $1 "},
      {u"(Rs\\.?|[$£€¥])\\s?\\((\\d[\\d,.]*)\\)", u"minus $1 $2"},
      {u"\\b(?=(?:50-50|60-40|70-30|75-25|80-20|90-10)\\b)(\\d\\d)-", u"$1 "},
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
  };
}

Readings currencies() {
  return {
      {u"(?:\\bUS)?\\$\\s?(?=\\d)", u"\\$"},
      {u"(?<=\\d)\\s?[Cc]rs?\\b(?!\\.? ?(?:LJ|App|P))(?:\\.(?! [A-Z]))?", u" crore"},
      {u"\\s?L\\b(?<=Rs\\.?\\s?[\\d.,]{1,9}\\s?L)", u" lakh"},
      {u"(?<=(?:[$£€]|Rs\\.?)\\s?\\d{1,3})k\\b", u",000"},
      {u"\\bRs\\.?(?=\\))", u"rupees"},
      {u"\\bRe\\.?\\s?(?=1\\b)", u"rupee "},
      {u"\\bRs\\.?\\s*(?=\\d)", u"rupees "},  // Also what became of its sign.
      {u"£\\s*", u"pounds "},
      {u"€\\s*", u"euros "},
      {u"¥\\s*", u"yen "},
  };
}

Readings listsOfNumbers() {
  return {
      // Sections 147,148,149 and paras 101,102 are no amounts.
      {u",(?=\\d)(?<=\\b(?:[Ss]ections?|[Aa]rticles?|[Pp]ara(?:graph)?s|[Pp]ages|[Rr]ules|numbers) "
       u"[\\d,]{1,60})",
       u", "},
  };
}

Readings amounts() {
  return {
      // The voice takes only 500,000 for an amount, not 500000 and not 5,00,000/-.
      {u"(?<=(?:rupees|pounds|euros) \\d{1,9})(?=\\d{3}(?!\\d))", u","},
      {u"(?<=\\d)(?=\\d{3}\\s?/-)", u","},
      {u"(?<=\\d)\\s?/-(?!\\d)", u""},
      {u"(?<=\\d),(?=(?:\\d{2,3},){1,4}\\d{3}(?!\\d))", u""},
      {u"(?<=\\d)(?=(?:\\d{3}){1,4},\\d{3}(?!\\d))", u","},
      {u"(?<=,\\d{3})(?=[^\\s\\d.,;:!?)\\]\"'%-])(?!th)", u" "},
      // In front of these it says the comma of dollars as a digit.
      {u"(?<=\\$[\\d,]{1,15}),(?=[\\d,]+(?:\\.\\d{3}|(?:\\.\\d+)?\\s[a-z]+illion))", u""},
  };
}

Readings accounts() {
  return {
      // Telephones as well. They are no billions.
      {u"(?=\\d)(?<=\\b(?=\\d{9,18}\\b)\\d{1,17})", u" "},
  };
}

Readings slashes() {
  return {
      {u"(?<=\\d/\\d)(?:rds?|ths?)\\b", u""},  // 1/3rd
      {u"(?<=\\d(?:st|nd|rd|th))/(?=\\d)", u" or "},
      // Appeal 5/2020, Articles 226/227 and section 25/27 are no fractions.
      {u"(?<![\\d/])(\\d{2,9})/(?=\\d{2}(?![\\d/]))", u"$1 slash "},
      {u"(?<![\\d/])(\\d{1,9})/(?=\\d{3,4}(?![\\d/]))", u"$1 slash "},
  };
}

}  // namespace velmor
