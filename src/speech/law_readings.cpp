#include "speech/readings.h"

namespace velmor {

Readings references() {
  return {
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
  };
}

Readings citations() {
  return {
      {u"\\bCrl?\\.\\s?(?=[AMRW]\\.|App)", u"Criminal "},
      {u"\\bCr\\.?\\s?P\\.?\\s?C\\b(?:\\.(?! [A-Z]))?", u"C R P C"},
      {u"\\bAIR(?= \\d{4})", u"A.I.R,"},
      // Otherwise the voice reads the numbers of a row of citations as one.
      {u"(?<=\\d); ?(?=\\(?\\d)", u";\n"},
  };
}

Readings letters() {
  return {
      // The voice takes these for states and a saint: Iowa for section 80-IA, Alaska for AK Gopalan.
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
  };
}

}  // namespace velmor
