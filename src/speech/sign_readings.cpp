#include "speech/readings.h"

namespace velmor {

Readings comparisons() {
  return {
      // Neither the voice nor what follows here would say these.
      {u"≠", u" is not equal to "},
      {u"\\+/-\\s?(?=\\d)", u"plus or minus "},  // Also what became of its sign.
      {u"(?<=\\d)\\s?\\*\\s?(?=\\d)", u" times "},
      {u"(?<=\\d)\\s?[xX]\\s?(?=(?:Rs\\.?\\s?)?[\\d,.]+\\s?=)", u" times "},
      {u"\\b24\\s?[xX/]\\s?7\\b", u"twenty-four seven"},
      {u"(?<=\\d)'\\s?[xX]\\s?(\\d+)'", u" feet by $1 feet"},
      {u"(?<=\\d)'\\s?(\\d{1,2})\"", u" feet $1 inches"},
      {u"(?<=\\d)\"?\\s?[xX]\\s?(?=\\d)|(?<=\\d\\s?[cm]m)\\s?[xX]\\s", u" by "},
      {u"(?<=\\d)x\\b", u" times"},
      {u"(?<=\\b\\d{1,2}):(?=\\d\\b)", u" to "},  // A majority; no hour has one digit of minutes.
      {u"(?<=\\d)\\s?°\\s?C\\b", u" degrees Celsius"},
      {u"\\s?\\+ve\\b", u" positive"},
      {u"(?<![a-z])\\s?-ve\\b", u" negative"},
      {u"≥|(?<![-=<>])>=(?=\\s?\\d)", u" at least "},
      {u"≤|(?<![-=<>])<=(?=\\s?\\d)", u" at most "},
      {u"(?<![-=<>])>(?=\\s?(?:Rs|[$£€\\d]))", u" more than "},
      {u"(?<![-=<>])<(?=\\s?(?:Rs|[$£€\\d]))", u" less than "},
  };
}

Readings leftoverSigns() {
  return {
      // The voice says each sign of a form's empty line, which can take a minute.
      {u"[_*=#~|^<>/\\\\](?:[\\s-]*+[_*=#~|^<>/\\\\])++", u" "},
      // What is left of a table's lines and of words set off with asterisks, which it would name.
      {u"\\|", u","},
      {u"[*~^]", u""},
      // It says "ampersand", and takes the first letter of A&C for an article.
      {u"\\b([A-Z])&(?=[A-Z]\\b)", u"$1. and "},
      {u"&A\\b(?= [a-z])", u" and A."},
      {u"\\s*&\\s*", u" and "},
  };
}

}  // namespace velmor
