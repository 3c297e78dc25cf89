#include <gtest/gtest.h>

#include "runs/run_world.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class SccRunExecutionTest : public testing::Test, protected RunWorld {};

}  // namespace

TEST_F(SccRunExecutionTest, WorksThroughThePlanAndReports) {
  const auto id = ask();
  awaitStatus(id, "completed");
  EXPECT_EQ(browser.searched, (std::vector<std::string>{"q1", "q2", "q3"}));
  EXPECT_EQ(service.state, "complete");
  EXPECT_FALSE(store.require(id).owesService());
  EXPECT_FALSE(browser.bound);
}
