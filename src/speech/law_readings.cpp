#include "speech/readings.h"

namespace velmor {

Readings references() {
  return {
      {u"§+\\s*", u"section "},
      {u"¶+\\s*", u"paragraph "},
      {u"\\b[Uu]/(?=(?:Arts?|[Rr]r?|[Cc]l|O)\\b)", u"under "},
      {u"\\bO\\.\\s?(?=\\d{1,2},?\\s?[Rr]r?\\.)", u"Order "},
      // R.1 by itself is a respondent.
      {u"\\bR{1,2}\\.\\s?(?=\\d+(?:-?[A-Z]{1,2})?(?:\\(\\d| of\\b)|(?<=Order "
       u"\\d{1,2},?\\s?R{1,2}\\.\\s?)\\d)",
       u"Rule "},
      {u"(?<![A-Z]\\.)\\bR\\.\\s?(?=\\d)", u"R "},
      {u"\\bReg\\.\\s?(?=\\d)", u"Regulation "},
      {u"\\bExs?\\.\\s?(?=(?:[A-Z]{1,2}-?)?\\d)", u"Exhibit "},
      {u"\\bG\\.O\\.\\s?\\(?M[sS]\\.?\\)?(?= No)", u"G.O.M.S"},
      {u"\\bS[lr]\\.?\\s?[Nn]os?\\b\\.?", u"serial number"},
      {u"(?<=\\b\\d{1,3} )no\\.(?= [A-Za-z])", u"number"},
      {u"(?<=\\b\\d{1,3} )nos\\.(?= [A-Za-z])", u"numbers"},
      // Otherwise Appeal No. 5 is a refusal, and a sentence may end before the number.
      {u"(?<=[a-z]{5}\\. )No\\.\\s?(?=\\d)", u"Number "},
      // But the answer may be no. 5 years later …
      {u"(?<!\\? |\\? A\\. |\\bAns\\. )(?!(?<=\\b(?:is|was|said|says|answered|replied|held|held,) )no\\. "
       u"\\d+ [a-z]+s\\b)"
       u"\\b[Nn][oO]\\.\\s?(?=(?:[A-Z]{1,4}[-/]?)?\\d|(?:[A-Z]\\.\\s?){2,4}\\d)",
       u"number "},
      {u"(?<=\\b[Nn]o\\.) (?=\\d)", u"\n"},
      {u"\\b[Nn]o\\.(?= of\\b)|(?<=\\b(?:account|house|mobile|phone|roll|telephone) )no\\.(?= [a-z])",
       u"number"},
      {u"\\b[Nn]os\\.(?= of\\b)", u"numbers"},
      {u"(?<=[a-z] )No (?=\\d)|(?<=[A-Z] )NO (?=\\d)", u"number "},
      {u"\\b[Nn](?:os|OS)\\.\\s?(?=\\d)", u"numbers "},
      {u"\\bArts?\\.\\s?(?=\\d)", u"Article "},
      {u"\\b[Uu]/[Ss]{1,2}\\.?\\s?(?=\\d)", u"under section "},
      {u"(?<![A-Z]\\.)\\b(?:[Ss]ecs?|[Ss]{1,2})\\.\\s?(?=\\d)|\\bSec (?=\\d)|(?<!['\\w])ss? (?=\\d)",
       u"section "},
      {u"\\b[Cc]l\\.\\s?(?=[\\d(])", u"clause "},
      {u"\\b([Pp]aras?|rr?|Jan|Feb|Mar|Apr|Aug|Sept?|Oct|Nov|Dec)\\.(?= ?'?\\d)", u"$1 "},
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
      {u"(?<=\\d) (?=\\((?:1[89]|20)\\d\\d\\))", u", "},
  };
}

Readings letters() {
  return {
      // The voice takes these for states and a saint: Iowa for section 80-IA, Alaska for AK Gopalan.
      {u"(?=[A-Z]{1,2}\\b)(?<=\\d-?(?!ST|ND|RD|TH)[A-Z]{1,2})", u"."},
      {u"(?<=\\d)-?(?=[A-Z]\\.[A-Z])", u" "},
      {u"(?<=\\d)-I\\b\\.?(?![.-])", u" eye"},  // Section 194-I is not 1941.
      {u"\\bSC/ST\\b", u"S.C, S.T"},
      {u"\\bCIT(?=\\()", u"CIT "},
      // These it says like words: fir, pill and show.
      {u"(?<=\\b(?=(?:AAG|AICTE|AOP|AOR|ASI|BOQ|CERC|CIRP|CIT|C[Oo]C|ED|EMD|EPF|ESI|EWS|FIR|HRA|HUF|ICA|ITA|"
       u"ITAT|ITO|"
       u"KYC|LAO|LOI|MCA|MOU|NCLAT|NIA|NOC|OA|OTS|PIL|RA|ROC|SEZ|SHO|SIAC|SIT|SRA|UAPA|UT)\\b)[A-Za-z]{1,4})"
       u"(?=[A-Za-z])",
       u"."},
      {u"\\b(?=(?:A[CKZ]|CA|FL|GA|I[AD]|KS|M[DI]|NV|PA|SC)\\b)([A-Z])", u"$1."},
      // The dot of an initial ends no sentence. Between two letters it has them said one by one.
      {u"\\b([A-Z])\\. ?(?![AI](?: [a-z]|'))(?=[A-Z]\\b)", u"$1."},
      {u"(?<=\\b[A-Z])\\.(?= "
       u"?(?!(?:The|In|It|He|She|We|They|This|That|On|But|If|At|As|By|For|No|There)\\b)"
       u"(?:[A-Z][a-z]|[A-Z]{3}|\\([A-Z]))",
       u""},
      {u"(?<=[A-Z]\\.[A-Z])\\.(?= \\d)", u","},
  };
}

}  // namespace velmor
