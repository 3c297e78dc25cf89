#include "platform/pdf.h"

#include <gtest/gtest.h>

#include "support/loop.h"
#include "support/pdf.h"

using namespace velmor;
using namespace velmor::test;

TEST(Pdf, OpensUnlessItIsDamaged) {
  const auto opens = [](const std::string& text) {
    return await(opensAsPdf(std::make_shared<const Bytes>(bytesOf(text))));
  };
  EXPECT_TRUE(opens(pdfSaying("Hello")));
  EXPECT_TRUE(opens(lockedPdf()));
  EXPECT_FALSE(opens(""));
  EXPECT_FALSE(opens("%PDF-1.4 and nothing more"));
}
