#include "auth/session_fence.h"

#include <gtest/gtest.h>

#include <stdexcept>

using namespace velmor;

TEST(SessionFence, BindsWorkToOwnerAndGeneration) {
  NativeAuthSessionFence fence;
  EXPECT_FALSE(fence.authorization());
  EXPECT_TRUE(fence.isCurrent(0));
  EXPECT_FALSE(fence.isCurrent(0, ""));

  fence.update(6, "u1");
  const auto before = fence.authorization();
  ASSERT_TRUE(before);
  EXPECT_TRUE(fence.isCurrent(*before));
  EXPECT_FALSE(fence.isCurrent(6, "U1"));
  EXPECT_FALSE(fence.isCurrent(5, "u1"));

  fence.update(7, std::nullopt);
  EXPECT_TRUE(fence.isCurrent(7));
  EXPECT_FALSE(fence.authorization());

  fence.update(8, "u1");
  EXPECT_FALSE(fence.isCurrent(*before));
  EXPECT_THROW((SessionGuard{fence, *before}.requireCurrent()), OfflineError);
}

TEST(SessionFence, RunsAnActionOnlyForTheCurrentGeneration) {
  NativeAuthSessionFence fence;
  int runs = 0;
  EXPECT_FALSE(fence.performIfCurrent(1, [&] { ++runs; }));
  EXPECT_TRUE(fence.performIfCurrent(0, [&] { ++runs; }));
  EXPECT_EQ(runs, 1);
  EXPECT_THROW(fence.performIfCurrent(0, [] { throw std::runtime_error("failed"); }), std::runtime_error);
  EXPECT_TRUE(fence.isCurrent(0));  // The failure gave the lock back.
}
