/*
 * Hands PDFs written as plain text to the functions that count pages, read the first page and tell
 * whether a document opens. A locked document opens, yet gives zero pages and no text.
 */
#include "platform/pdf.h"

#include <gtest/gtest.h>

#include "support/loop.h"
#include "support/pdf.h"

using namespace velmor;
using namespace velmor::test;

TEST(Pdf, TellsPagesAndTextUnlessItIsLocked) {
  const auto pdf = [](const std::string& text) { return std::make_shared<const Bytes>(bytesOf(text)); };
  // The title holds a line break and then "Pages: 99", so a count read from lines of printed
  // information could take 99 for 1.
  const auto titled =
      pdfSaying("Hello", {.trailer = "/Info 6 0 R", .objects = {"<</Title (A\nPages: 99\n)>>"}});
  EXPECT_EQ(await(pdfPageCount(pdf(titled))), 1);
  EXPECT_EQ(await(pdfFirstPageText(pdf(titled))), "Hello\n\n");
  EXPECT_EQ(await(pdfPageCount(pdf(lockedPdf()))), 0);
  EXPECT_EQ(await(pdfFirstPageText(pdf(lockedPdf()))), "");
  EXPECT_EQ(await(pdfPageCount(pdf("%PDF-1.4 and nothing more"))), 0);
}

TEST(Pdf, OpensUnlessItIsDamaged) {
  const auto opens = [](const std::string& text) {
    return await(opensAsPdf(std::make_shared<const Bytes>(bytesOf(text))));
  };
  EXPECT_TRUE(opens(pdfSaying("Hello")));
  EXPECT_TRUE(opens(lockedPdf()));
  EXPECT_FALSE(opens(""));
  EXPECT_FALSE(opens("%PDF-1.4 and nothing more"));
  for (const std::string pages : {"/Kids [9 0 R]", "/Kids [2 0 R]", "/Kids []", "/Nobody [3 0 R]"}) {
    auto damaged = pdfSaying("Hello");
    // The 13 is the length of the text sought.
    damaged.replace(damaged.find("/Kids [3 0 R]"), 13, pages);
    EXPECT_FALSE(opens(damaged)) << pages;
  }
}
