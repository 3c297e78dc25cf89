#include "speech/readings.h"

namespace velmor {
namespace {

/// A short form with or without its full stop.
Reading shortForm(const icu::UnicodeString& written, const icu::UnicodeString& said) {
  return {u"\\b" + written + u"\\b\\.?", said};
}

/// The same for one that may end a sentence: in front of a capital letter the full stop stays.
Reading lastWord(const icu::UnicodeString& written, const icu::UnicodeString& said) {
  return {u"\\b" + written + u"\\b(?:\\.(?! [A-Z]))?", said};
}

/// Without its full stop, which `titles` takes away first.
Reading title(const icu::UnicodeString& written, const icu::UnicodeString& said) {
  return {u"\\b" + written + u"(?= [A-Z])", said};
}

Reading unit(const icu::UnicodeString& written, const icu::UnicodeString& said) {
  return {u"(?<=\\d)\\s?" + written + u"\\b", u" " + said};
}

}  // namespace

Readings slashedWords() {
  return {
      {u"\\b[Rr]/w\\.?(?= )", u"read with"},
      shortForm(u"[Ss]/[oO]", u"son of"),
      shortForm(u"[Dd]/[oO]", u"daughter of"),
      {u"\\b[Ww]/[oO]\\b\\.?(?= (?:[A-Z]|late\\b))", u"wife of"},
      {u"\\bw/o\\b", u"without"},
      shortForm(u"[Rr]/[oO]", u"resident of"),
      {u"\\bw\\.e\\.f\\.", u"with effect from"},
      shortForm(u"[Vv]/?[Ss]", u"versus"),
  };
}

Readings titles() {
  return {
      // With the full stop a sentence would end there, and the voice say "drive" and "street".
      {u"\\b(Dr|St|Mr|Mrs|Ms|Smt|Sh|Shri|Sri|Prof|Adv|Hon|M/s|v)\\.(?= [A-Z])", u"$1"},
      // Letter by letter otherwise.
      title(u"Ms", u"Miz"),
      title(u"Smt", u"Shrimati"),
      title(u"Sh", u"Shri"),
      title(u"Adv", u"Advocate"),
      title(u"M/s", u"Messrs"),
      {u"\\bHon'?ble\\b", u"Honourable"},
      shortForm(u"Ld", u"Learned"),
      {u"\\bSr\\b\\.?(?= [A-Z])", u"Senior"},
      {u"\\bAdv\\.(?= [a-z])", u"Advocate"},
  };
}

Readings abbreviations() {
  return {
      lastWord(u"Govt", u"Government"),
      shortForm(u"Addl", u"Additional"),
      shortForm(u"Retd", u"Retired"),
      shortForm(u"dt", u"dated"),
      shortForm(u"[Rr]egd", u"registered"),
      {u"\\bSch\\.(?= [\\dIVX])", u"Schedule"},
      lastWord(u"Corpn", u"Corporation"),
      {u"\\bCo\\.(?= (?:Ltd|Pvt|\\(P\\)|v\\b))|(?<=& )Co\\b\\.?", u"Company"},
      shortForm(u"Pvt", u"Private"),
      lastWord(u"Ltd", u"Limited"),
      lastWord(u"Anr", u"another"),
      lastWord(u"Ors", u"others"),
  };
}

Readings units() {
  return {
      {u"\\b(k?m|ft)²", u"sq $1"},
      {u"\\bsq\\.?\\s?m\\b", u"square metres"},
      {u"\\bsq\\.?\\s?km\\b", u"square kilometres"},
      lastWord(u"sq\\.?\\s?ft", u"square feet"),
      unit(u"km", u"kilometres"),
      unit(u"kg", u"kilograms"),
      unit(u"hrs", u"hours"),
      unit(u"yrs", u"years"),
  };
}

}  // namespace velmor
