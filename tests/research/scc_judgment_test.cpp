/*
 * Checks when a judgment counts as the one that a source names, in two stages. First the records
 * alone are compared: the source, the id of the open document and the reply. Then the PDF itself
 * must bear them out by its citation, its parties or its page count. The helpers build records
 * that agree, and each test changes one detail at a time to see whether the match breaks.
 */
#include "research/scc_judgment.h"

#include <gtest/gtest.h>

#include "platform/crypto.h"
#include "research/with.h"
#include "support/loop.h"
#include "support/pdf.h"

using namespace velmor;
using namespace velmor::test;

namespace {

// PDF operators that end one shown string and start the next 30 units lower, so a phrase is split
// over two lines.
const std::string kNextLine = ") Tj 0 -30 Td (";

Json identity() {
  return {{"version", 1},
          {"verified", true},
          {"key", "judgement-7"},
          {"documentId", "7"},
          {"citation", "(2019) 4 SCC 12"},
          {"date", "2019-03-01"}};
}
// The id is "source-" and the SHA-256 of the identity's key, so neither can change without the
// other.
Json source() {
  return {{"id", "source-" + sha256Hex("judgement-7")},
          {"doi", "7"},
          {"documentIds", {"7", "7a"}},
          {"citation", "(2019) 4 SCC 12"},
          {"title", "Ramesh Rao v. State of Goa"},
          {"identity", identity()}};
}
Json reply() {
  return {{"identity", identity()},
          {"judgment", {{"kind", "scc_judgment"}, {"documentId", "7"}, {"truncated", false}}}};
}

// Empty when the judgment is refused. Without `expectedPages` no page count can speak for the PDF.
std::optional<SCCJudgment> check(const std::string& pdf, std::optional<int> expectedPages = {},
                                 const Json& from = source()) {
  return await(
      checkedJudgment({from, "7", reply(), std::make_shared<const Bytes>(bytesOf(pdf)), expectedPages}));
}

}  // namespace

TEST(SccJudgment, IsVerifiedOnlyIfTheOpenDocumentIsTheSource) {
  EXPECT_TRUE(SCCJudgment::isVerified(source(), "7", reply()));
  EXPECT_FALSE(SCCJudgment::isVerified(source(), "7a", reply()));
  EXPECT_FALSE(SCCJudgment::isVerified(source(), "", reply()));
  EXPECT_FALSE(SCCJudgment::isVerified({}, "7", {}));

  // Document 7a is not the source's `doi` but stands in its `documentIds`. It is accepted if the
  // reply names it in both places, and refused if the list lacks it or holds a number.
  const Json listed = with(with(reply(), "/identity/documentId", "7a"), "/judgment/documentId", "7a");
  EXPECT_TRUE(SCCJudgment::isVerified(source(), "7a", listed));
  EXPECT_FALSE(SCCJudgment::isVerified(with(source(), "/documentIds", {"7"}), "7a", listed));
  EXPECT_FALSE(SCCJudgment::isVerified(with(source(), "/documentIds", {"7a", 7}), "7a", listed));

  // One departure each. The number 1 does not pass for true.
  for (const auto& wrong : {
           with(source(), "/id", "source-" + sha256Hex("judgement-8")),
           with(source(), "/doi", "8"),
           with(source(), "/citation", "(2019) 4 SCC 13"),
           with(source(), "/identity/version", 2),
           with(source(), "/identity/verified", 1),
       }) {
    EXPECT_FALSE(SCCJudgment::isVerified(wrong, "7", reply())) << wrong;
  }
  // Again one departure each; where `with` gets no value, it removes the field. A missing
  // `truncated` is refused just as true is, and the citation is compared with its letter case.
  for (const auto& wrong : {
           with(reply(), "/identity/verified", false),
           with(reply(), "/identity/key", "judgement-8"),
           with(reply(), "/identity/citation", "(2019) 4 scc 12"),
           with(reply(), "/identity/date", "2019-03-02"),
           with(reply(), "/sourceIdentity", "7"),
           with(reply(), "/judgment"),
           with(reply(), "/judgment/kind", "scc_order"),
           with(reply(), "/judgment/truncated"),
           with(reply(), "/judgment/truncated", true),
       }) {
    EXPECT_FALSE(SCCJudgment::isVerified(source(), "7", wrong)) << wrong;
  }
  // Only a date in the source's own form can contradict it: 2019-03-02 was refused above, but a
  // missing date or one in words is let pass.
  EXPECT_TRUE(SCCJudgment::isVerified(source(), "7", with(reply(), "/identity/date")));
  EXPECT_TRUE(SCCJudgment::isVerified(source(), "7", with(reply(), "/identity/date", "1st March, 2019")));
}

TEST(SccJudgment, IsAcceptedByCitationPartiesOrPageCount) {
  // The citation is spelled out and broken over three lines, yet it is found as "(2019) 4 SCC 12".
  const auto cited =
      check(pdfSaying("Reported in \\(2019\\) 4" + kNextLine + "Supreme Court" + kNextLine + "Cases 12"));
  ASSERT_TRUE(cited);
  EXPECT_EQ(cited->sourceID, "source-" + sha256Hex("judgement-7"));
  EXPECT_EQ(cited->title, "Ramesh Rao v. State of Goa");
  EXPECT_TRUE(textOf(*cited->original).starts_with("%PDF-1.4"));

  // Names are found regardless of case and line breaks. The same text fails for a title with "V.",
  // with "Rao" alone as first party, or with two separators.
  const auto parties = pdfSaying("RAMESH" + kNextLine + "RAO ... Appellant versus STATE OF GOA");
  EXPECT_TRUE(check(parties));
  EXPECT_FALSE(check(parties, {}, with(source(), "/title", "Ramesh Rao V. State of Goa")));
  EXPECT_FALSE(check(parties, {}, with(source(), "/title", "Rao v. State of Goa")));
  EXPECT_FALSE(check(parties, {}, with(source(), "/title", "Ramesh v. Rao v. State of Goa")));

  // Without text only the page count can decide: one page matches 1, but neither 2 nor an unknown
  // count.
  const auto scanned = pdfSaying("");
  EXPECT_TRUE(check(scanned, 1));
  EXPECT_FALSE(check(scanned, 2));
  EXPECT_FALSE(check(scanned));
  EXPECT_EQ(check(scanned, 1, with(source(), "/title"))->title, "(2019) 4 SCC 12");
}

TEST(SccJudgment, RefusesWhatIsNotTheWholeOriginal) {
  // Several of these come with a page count of 1, so that a missing count is not what refuses
  // them.
  EXPECT_FALSE(check(lockedPdf(), 1));
  EXPECT_FALSE(check("%PDF-1.4 and nothing more", 1));
  EXPECT_FALSE(check("<html>(2019) 4 SCC 12</html>"));
  EXPECT_FALSE(check("\n" + pdfSaying("\\(2019\\) 4 SCC 12"), 1));
  EXPECT_FALSE(check(pdfSaying("Another judgement, \\(2020\\) 1 SCC 5")));
  // Citation 123 begins with 12, so the number has to match as a whole.
  EXPECT_FALSE(check(pdfSaying("Another judgement, \\(2019\\) 4 SCC 123")));
  // The citation and the page count are right, but the words on the reader copy refuse it, even
  // split by a line break and two spaces.
  EXPECT_FALSE(check(pdfSaying("\\(2019\\) 4 SCC 12. Reader copy" + kNextLine + "from  SCC Online"), 1));
}
