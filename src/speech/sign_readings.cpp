#include "speech/readings.h"

namespace velmor {

Readings comparisons() {
  return {
      // Neither the voice nor what follows here would say these.
      {u"≠", u" is not equal to "},
      {u"\\+/-\\s?(?=\\d)", u"plus or minus "},  // Also what became of its sign.
      {u"(?<=\\d)\\s?\\*\\s?(?=\\d)", u" times "},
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
  };
}

}  // namespace velmor
