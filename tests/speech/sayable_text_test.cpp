/*
 * Checks the rewriting of written text, above all legal and Indian usage, into sentences that a
 * Flite voice can say. Some tests compare the rewritten sentences themselves; the largest one
 * passes them on to Flite and compares the words that it makes of them. The rest feed in unsayable
 * or very long text and check the size of the pieces, the length of the sound and that reading
 * goes on afterwards.
 */
#include "speech/sayable_text.h"

#include <flite/flite.h>
#include <gtest/gtest.h>

#include "platform/gobject.h"
#include "speech/flite_synthesizer.h"

using namespace velmor;

// Flite's own header does not declare the functions that register its voices. The C linkage is
// needed for the linker to find this one.
extern "C" cst_voice* register_cmu_us_slt(const char*);  // NOLINT(readability-identifier-naming)

namespace {

std::string repeated(const std::string& text, int times) {
  std::string all;
  while (times-- > 0) all += text;
  return all;
}

std::string said(const std::string& text) {
  std::string all;
  // The bar after each sentence makes the breaks visible in the expected text, including a space
  // left at the end of a piece.
  for (const auto& sentence : sayableSentences(text)) all += sentence + "|";
  return all;
}

/// The words that the voice makes of a text.
std::string heard(const std::string& text) {
  // As a static, this runs once, before the first text is synthesised, however many cases follow.
  static const int ready = flite_init();
  (void)ready;
  std::string words;
  for (const auto& sentence : sayableSentences(text)) {
    const Owned<cst_utterance, delete_utterance> said(
        flite_synth_text(sentence.c_str(), register_cmu_us_slt(nullptr)));
    // The "Word" relation holds the words after Flite has expanded numbers and letters, so the
    // comparison covers both the rewriting and Flite's own reading.
    for (auto* word = relation_head(utt_relation(said.get(), "Word")); word; word = item_next(word)) {
      words += (words.empty() ? "" : " ") + std::string(item_name(word));
    }
  }
  return words;
}

}  // namespace

TEST(SayableText, IsHeardAsAPersonWouldReadIt) {
  // Many cases come in pairs where the same signs need different words. "2023-24" is a range of
  // years but "98765-43210" is read digit by digit; "w/o Ram" is "wife of" but "w/o prejudice" is
  // "without"; "p.m." is "per month" after an amount and stays "p m" after an hour. Spellings such
  // as "red", "miz" and "jah" stand for the sound, and "_a" is Flite's name for the letter, as
  // against the article.
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"$1,250 million", "one thousand two hundred fifty million dollars"},
      {"$12,500.5 billion", "twelve thousand five hundred point five billion dollars"},
      {"$1,250.375", "one thousand two hundred fifty point three seven five dollars"},
      {"$500,000", "five hundred thousand dollars"},
      {"US$ 1,250", "one thousand two hundred fifty dollars"},
      {"£1,250 million", "pounds one thousand two hundred fifty million"},
      {"¥500", "yen five hundred"},
      {"31-12-2023", "thirty one / twelve / twenty twenty three"},
      {"2023-12-31", "twenty twenty three / twelve / thirty one"},
      {"₹10,000–₹20,000", "rupees ten thousand to rupees twenty thousand"},
      {"$10,000 – $20,000", "ten thousand dollars to twenty thousand dollars"},
      {"$1,250 million–$2,000 million",
       "one thousand two hundred fifty million dollars to two thousand million dollars"},
      {"5,000-6,000", "five thousand to six thousand"},
      {"10%–20%", "ten per cent to twenty per cent"},
      {"2023-24", "twenty twenty three to twenty twenty four"},
      {"98765-43210", "nine eight seven six five four three two one zero"},
      {"100 m²", "one hundred square metres"},
      {"900 sq. ft. of land", "nine hundred square feet of land"},
      {"5.5 km", "five point five kilometres"},
      {"Ms. Y v. M/s. Rao", "miz y v messrs rao"},
      {"Smt. Rao", "shrimati rao"},
      {"-₹5,000 crore, -5 and $1.2 bn",
       "minus rupees five thousand crore minus five and one point two billion dollars"},
      {"Negligence ≠ fraud ± 5%", "negligence is not equal to fraud plus or minus five per cent"},
      {"Section 80-IA and 92CA", "section eighty i _a and ninety two c _a"},
      {"u/s 302 r/w S. 34", "under section three hundred two red with section thirty four"},
      {"IN THE SC/ST COURT", "in the s c s t court"},
      {"Rao & Co. Ltd. v. A.K. Roy & Ors.", "rao and company limited v _a k roy and others"},
      {"AIR 1973 SC 12; (2019) 4 SCC 17",
       "_a i r one thousand nine hundred seventy three s c twelve twenty nineteen four s c c seventeen"},
      {"Order XXXIX, clause (iv)", "order thirty nine clause four"},
      {"NO. 45 OF 2020: ILLEGAL, VICTIM XIV", "number forty five of twenty twenty illegal victim fourteen"},
      {"W.P. 5, O.S. 7, clause 12.3.1 (a)-(c)",
       "w p five o s seven clause twelve point three point one _a to c"},
      {"-5,000 in 3 – 5 years, on 1 - 4 - 2020",
       "minus five thousand in three to five years on one four twenty twenty"},
      {"US$5m-US$10m, ₹3.5 Cr or ₹5L",
       "five million dollars to ten million dollars rupees three point five crore or rupees five lakh"},
      {"Sita w/o Ram, w/o prejudice", "sita wife of ram without prejudice"},
      {"Call 9845012345", "call nine eight four five zero one two three four five"},
      {"Was it? No. 3 *not* | no. 4", "was it no three not number four"},
      {"Articles 25/27 at 11.45 p.m.", "articles twenty five slash twenty seven at eleven forty five p m"},
      {"Articles 12, 15 and 19", "articles twelve fifteen and nineteen"},
      {"He said no. 5 years later he was no. 1 on the list.",
       "he said no five years later he was number one on the list"},
      {"5 - 3 = 2, 3 x 4 = 12, 24x7, 30' x 40', 5'6\"",
       "five minus three = two three times four = twelve twenty four seven thirty feet by forty feet five "
       "feet "
       "six inches"},
      {"Loss: ₹(1,000), Rs.(-)500; +ve", "loss minus rupees one thousand minus rupees five hundred positive"},
      {"12% p.a. on Rs. 500/- p.m. at 11 p.m.",
       "twelve per cent per annum on rupees five hundred per month at eleven p m"},
      {"FIR No. 5 & Notification No. S.O. 12(E)", "f i r number five and notification number s o twelve ( e"},
      {"O.XXI R.90, R. 3(2), R.1 and R.2", "order twenty one rule ninety rule three ( two r one and r two"},
      {"MR. JUSTICE P.S. RAO: (i) a; (ii) b", "mister justice p s rao one _a two b"},
      {"2 nos. lathes, 1 no. generator, mobile no. withheld",
       "two numbers lathes one number generator mobile number withheld"},
      {"Mohd. Jha v. State of Chhattisgarh; 5 Km. Delhi",
       "mohammed jah v state of chattisgar five kilometres delhi"},
      {"Section 194-I, 60-40, 7:2, -5°C",
       "section one hundred ninety four eye sixty forty seven to two minus five degrees celsius"},
  };
  for (const auto& [written, words] : cases) EXPECT_EQ(heard(written), words) << written;
}

TEST(SayableText, ReadsSignsAndNumbers) {
  // Indian grouping is changed to groups of three, so 5,00,000 becomes 500,000. The dot of "Rs."
  // must not end the sentence.
  EXPECT_EQ(said("He paid ₹ 5,00,000, not Rs. 1,250."), "He paid rupees 500,000, not rupees 1,250.|");
  // The closing "/-" of an amount is dropped, and a space is put in where a bracket follows it
  // directly. Long numbers without commas are grouped too: 1500000 becomes 1,500,000.
  EXPECT_EQ(said("Costs: Rs.10,00,00,000.50/-, £25000 and 1500000/-(each)."),
            "Costs: rupees 100,000,000.50, pounds 25,000 and 1,500,000 (each).|");
  EXPECT_EQ(said("“Naïve” – so it’s said…"), "\"Naive\" - so it's said...|");
  // Without spaces, "14,19,226" looks like one number in Indian grouping. After "Articles" it is a
  // list, and 14 and 19 are written as words to keep them apart.
  EXPECT_EQ(said("See §12, Articles 14,19,226 and Appeal 5/2020."),
            "See section 12, Articles fourteen, nineteen, 226 and Appeal 5 slash 2020.|");
  // Blanks to be filled in and marks of emphasis vanish, while the words around them stay in one
  // sentence.
  EXPECT_EQ(said("Name: ______ Date: _ _ - _ **today**, and/or = 5."), "Name: Date: today , and or = 5.|");
  // Three numbers with dots are a date if they can be one, as 12.03.2021 can. Otherwise they
  // number a clause, and the first dot is spoken as "point".
  EXPECT_EQ(said("On 12.03.2021 and 1.4.2020, in 13.2.1."), "On 12/03/2021 and 1/4/2020, in 13 point 2.1.|");
  EXPECT_EQ(said("If >₹50, ≥ 18 years or < 5 -> 3"),
            "If more than rupees 50, at least 18 years or less than 5 -> 3|");
  // Only the pair of article numbers gets the word "slash"; 1/3 is left for the voice to read as a
  // fraction.
  EXPECT_EQ(said("Under 226/227, 1/3"), "Under 226 slash 227, 1/3|");
  EXPECT_EQ(said("Appeal No. 5 and Art. 21A or not."), "Appeal number 5 and Article 21A or not.|");
  // "123,124" could pass for a single number of six digits. The word before it marks a list, so a
  // space is added after the comma.
  EXPECT_EQ(said("Appeals Nos. 123,124 u/s 302,307, paras 101,102."),
            "Appeals numbers 123, 124 under section 302, 307, paras 101, 102.|");
  EXPECT_EQ(said("In Dr. Rao v. St. Xavier's."), "In Dr Rao v St Xavier's.|");
  // A line break ends a sentence even without a full stop, and the pieces before the last keep a
  // space at their end.
  EXPECT_EQ(said("First line\nsecond line. Third?"), "First line |second line. |Third?|");
}

TEST(SayableText, ReadsOnAfterWhatNobodyCanSay) {
  // Each text is too much for one sentence or has nothing to say: 16,000 letters without a space,
  // 400 digits, rows of dots, emoji, control characters and a script that the English voice does
  // not read.
  for (const auto& bad :
       {repeated(".", 600), repeated("x", 16'000), repeated("न्याय ", 50), repeated("😀", 500),
        repeated("\x01\x7F\u200B", 100), repeated("*-_", 2000), repeated("9", 400), repeated(". . ", 300)}) {
    SCOPED_TRACE(bad.substr(0, 20));
    const auto sentences = sayableSentences("Name: " + bad + ".\nThe next sentence.");
    // Taking the last element of an empty list is undefined, so the test has to stop here if
    // nothing came back.
    ASSERT_FALSE(sentences.empty());
    EXPECT_EQ(sentences.back(), "The next sentence.");
    std::size_t samples = 0;
    for (const auto& sentence : sentences) {
      EXPECT_LE(sentence.size(), 301U);
      samples += FliteSynthesizer::say("flite.slt", sentence, 4, 1).samples.size();
    }
    // The sum over all pieces is limited, not each piece alone. Cutting nonsense into many short
    // sentences would satisfy the size check and still keep a listener waiting; less than a minute
    // of sound is allowed.
    EXPECT_LT(samples, 60U * kSampleRate);
  }
}

TEST(SayableText, BreaksLongSentencesAtCommas) {
  const auto sentences = sayableSentences(repeated("the appellant, who was heard at length, ", 20));
  for (const auto& sentence : sentences)
    EXPECT_TRUE(sentence.starts_with("the appellant,") || sentence.starts_with("who was")) << sentence;
  // One repetition has 40 characters, so the text has 800. Seven repetitions and "the appellant,"
  // make 295, which fits under the limit of 301, and two pieces could not hold the whole. Three is
  // therefore the fewest possible, and each starts just after a comma.
  EXPECT_EQ(sentences.size(), 3U);
}
