/*
 * Tables of patterns that turn the short forms of legal and everyday English into words.
 * `replacements` compiles them, and `inWords` applies each pattern to the whole text before the
 * next one. Later rows therefore see what earlier rows and earlier tables wrote, and moving a row
 * can change the result. The helpers differ mainly in how they treat the full stop after a short
 * form.
 */
#include "speech/readings.h"

namespace velmor {
namespace {

/// A short form with or without its full stop.
Reading shortForm(const icu::UnicodeString& written, const icu::UnicodeString& said) {
  // The stop goes even in front of a capital: "Retd. Judge" becomes "Retired Judge".
  return {u"\\b" + written + u"\\b\\.?", said};
}

/// The same for one that may end a sentence: in front of a capital letter the full stop stays.
Reading lastWord(const icu::UnicodeString& written, const icu::UnicodeString& said) {
  // "Govt. of India" becomes "Government of India", but "by the Govt. The" becomes "by the
  // Government. The", so the sentence break is still found afterwards.
  return {u"\\b" + written + u"\\b(?:\\.(?! [A-Z]))?", said};
}

/// Without its full stop, which `titles` takes away first.
Reading title(const icu::UnicodeString& written, const icu::UnicodeString& said) {
  // "Adv. Rao" has become "Adv Rao" by then, and this makes it "Advocate Rao". With the stop still
  // there it would not match.
  return {u"\\b" + written + u"(?= [A-Z])", said};
}

Reading unit(const icu::UnicodeString& written, const icu::UnicodeString& said) {
  // The space is taken and written anew, so "5km" and "5 km" both become "5 kilometres". A full
  // stop after the unit stays.
  return {u"(?<=\\d)\\s?" + written + u"\\b", u" " + said};
}

}  // namespace

// "w/o" means a wife in front of a capital or "late", and otherwise "without", so the narrower row
// must come first. Speeds such as "60 km/h" are settled here, before `units` could take the "km"
// alone. The row for "p.m." relies on `currencies` having written "rupees" already.
Readings slashedWords() {
  return {
      {u"\\b[Rr]/w\\.?(?= )", u"read with"},
      shortForm(u"[Ss]/[oO]", u"son of"),
      shortForm(u"[Dd]/[oO]", u"daughter of"),
      {u"\\b[Ww]/[oO]\\b\\.?(?= (?:[A-Z]|late\\b))", u"wife of"},
      {u"\\bw/o\\b", u"without"},
      shortForm(u"[Rr]/[oO]", u"resident of"),
      {u"\\bS/Shri\\b", u"Shri"},
      {u"\\bi/d\\b", u"in default"},
      {u"\\band/or\\b", u"and or"},
      {u"\\s?\\bkm(?:/hr?|ph)\\b", u" kilometres per hour"},
      {u"(?<=\\d)/(?=(?:acre|day|hour|km|kg|litre|month|person|share|unit|year)\\b)", u" per "},
      {u"\\bw\\.r\\.t\\.", u"with respect to"},
      lastWord(u"[Pp]\\.\\s?a", u"per annum"),
      // Not half past eleven.
      {u"(?<=rupees [\\d,.]{1,15}(?:/-)? ?)p\\.\\s?m\\b(?:\\.(?! [A-Z]))?", u" per month"},
      {u"\\bw\\.e\\.f\\.", u"with effect from"},
      shortForm(u"[Vv]/?[Ss]", u"versus"),
  };
}

// Three steps build on each other: "SMT. DEVI" first becomes "Smt DEVI", and then "Shrimati DEVI".
// For "M/s. Rao" the second step removes the stop and the third writes "Messrs Rao".
Readings titles() {
  return {
      {u"\\bMR\\b\\.?(?= [A-Z])", u"Mr"},
      {u"\\bMRS\\b\\.?(?= [A-Z])", u"Mrs"},
      {u"\\bDR\\b\\.?(?= [A-Z])", u"Dr"},
      {u"\\bSMT\\b\\.?(?= [A-Z])", u"Smt"},
      // With the full stop a sentence would end there, and the voice say "drive" and "street".
      {u"\\b(Dr|St|Mr|Mrs|Ms|Smt|Sh|Shri|Sri|Prof|Adv|Hon|M/s|v)\\.(?= [A-Z])", u"$1"},
      // Letter by letter otherwise.
      title(u"Ms", u"Miz"),
      title(u"Smt", u"Shrimati"),
      title(u"Sh", u"Shri"),
      title(u"Adv", u"Advocate"),
      title(u"M/s", u"Messrs"),
      {u"\\b(?:[Hh]on'?ble|HON'?BLE)\\b", u"Honourable"},
      shortForm(u"[Ll]d", u"learned"),
      lastWord(u"Advs", u"Advocates"),
      {u"\\bSr\\b\\.?(?= [A-Z])", u"Senior"},
      {u"\\bAdv\\.(?= [a-z])", u"Advocate"},
  };
}

// "Km." after a digit is left for `units`, which comes later. "Jha" has to become "Jah" before the
// general row for "Jh", which would make it "Ja". Several rows may change one word: "Chhattisgarh"
// loses its last "h" and then one at its beginning. In the row with two groups only one of them
// matches, and the other adds nothing.
Readings names() {
  return {
      {u"\\b(?:Mohd|Md)\\b\\.?(?= [A-Z])", u"Mohammed"},
      {u"\\bMst\\b\\.?(?= [A-Z])", u"Musammat"},
      {u"(?<!\\d ?)\\bK(?:um|m)\\.(?= [A-Z])", u"Kumari"},
      {u"\\bKr\\.(?= [A-Z])", u"Kumar"},
      // The voice spells words that no English one begins or ends like.
      {u"(?i)(?<=[a-z])garh\\b", u"gar"},
      {u"(?i)\\bChh(?=[a-z])", u"Ch"},
      {u"\\bJha\\b", u"Jah"},
      {u"(?i)\\bJh(?=[a-z])", u"J"},
      {u"\\bKsh(?=[a-z])", u"Kash"},
      {u"\\b(?:Jn|Dny)(?=a)", u"Gy"},
      {u"\\bShw(?=[a-z])", u"Sw"},
      {u"\\bSmr(?=i)", u"Simr"},
      {u"\\b([BD])h(?=r[a-z])|\\b(M)h(?=a[a-z])", u"$1$2"},
      {u"\\b([Ww])aqf", u"$1aqaf"},
  };
}

// "Co." is recognised by the "Ltd" or "Pvt" behind it, so its row must stand before those that
// spell these out: "Co. Pvt. Ltd." becomes "Company Private Limited".
Readings abbreviations() {
  return {
      lastWord(u"Govt", u"Government"),
      shortForm(u"Addl", u"Additional"),
      shortForm(u"Retd", u"Retired"),
      shortForm(u"dt", u"dated"),
      shortForm(u"abt", u"about"),
      shortForm(u"approx", u"approximately"),
      {u"\\bDist\\.(?= [A-Z])", u"District"},
      {u"\\bTal\\.(?= [A-Z])", u"Taluka"},
      lastWord(u"Amdt", u"Amendment"),
      {u"\\bAnnex\\.(?= [\\dA-Z])", u"Annexure"},
      lastWord(u"[Ee]dn", u"edition"),
      {u"(?<=\\d )Sch\\.", u"Schedule"},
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

// The first row writes what the next ones look for: "200 m²" becomes "200 sq m" and then "200
// square metres".
Readings units() {
  return {
      {u"\\b(k?m|ft)²", u"sq $1"},
      lastWord(u"sq\\.?\\s?m(?:trs?)?", u"square metres"),
      lastWord(u"sq\\.?\\s?yd", u"square yard"),
      lastWord(u"sq\\.?\\s?yds", u"square yards"),
      {u"\\bsq\\.?\\s?km\\b", u"square kilometres"},
      lastWord(u"sq\\.?\\s?ft", u"square feet"),
      unit(u"[Kk]ms?", u"kilometres"),
      unit(u"kgs?", u"kilograms"),
      unit(u"gms", u"grams"),
      unit(u"cms?", u"centimetres"),
      unit(u"ft", u"feet"),
      unit(u"ltrs", u"litres"),
      unit(u"hrs", u"hours"),
      unit(u"yrs", u"years"),
  };
}

}  // namespace velmor
