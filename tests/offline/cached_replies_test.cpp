/*
 * Keeps replies of the service for an account and looks them up again, with keep and find turning
 * each outcome into a plain text that the tests compare. The tests cover the exact address, the
 * change of account, and what is refused. Kept or refused, a reply has to leave the transit folder
 * empty.
 */
#include "offline/cached_replies.h"

#include <gtest/gtest.h>

#include "content/content_world.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kCase = "https://api.velmor.test/cases/C1?a=1&b=2";

class KeptReplies : public testing::Test, protected ContentWorld {
 protected:
  std::string keep(const std::string& bodyBase64, const std::string& url = kCase) {
    // The task uses what the lambda captured, and the lambda lives until this statement ends, so
    // failureOf has to finish the task itself.
    return failureOf([&]() -> Task<int> {
      co_await replies.cacheResponse(url, {"application/json; v=1", bodyBase64}, account());
      co_return 0;
    }());
  }
  std::string find(const std::string& url = kCase) {
    const auto reply = await(replies.getCachedResponse(url, account()));
    return reply ? reply->mimeType + " " + reply->bodyBase64 : "none";
  }

  CachedReplies replies{{.vault = vault, .accounts = accounts, .assets = opener, .transitFolder = transit}};
};

}  // namespace

TEST_F(KeptReplies, AreFoundUnderTheirExactAddress) {
  EXPECT_EQ(find(), "none");
  EXPECT_EQ(keep("e30="), "success");
  EXPECT_EQ(find(), "application/json; v=1 e30=");
  EXPECT_EQ(find("https://api.velmor.test/cases/C1?b=2&a=1"), "none");
  EXPECT_EQ(keep(""), "success");
  EXPECT_EQ(find(), "application/json; v=1 ");
  EXPECT_TRUE(std::filesystem::is_empty(transit));
}

TEST_F(KeptReplies, BelongToOneAccount) {
  keep("e30=");
  await(lastingWork());  // It reaches the vault's index a moment later.
  signIn("grace");
  EXPECT_EQ(find(), "none");
  signIn("ada");
  EXPECT_EQ(find(), "application/json; v=1 e30=");
}

TEST_F(KeptReplies, AreRefusedWhenTheyAreNoSmallAnswer) {
  EXPECT_EQ(keep("e30"), OfflineError::unauthorized().text());
  // One group of four beyond 6,291,456 characters. The length is a multiple of four and A is a
  // valid sign, so the size alone can be the reason.
  EXPECT_EQ(keep(std::string(6'291'460, 'A')), OfflineError::unauthorized().text());
  const auto refusal = keep("e30=", "https://api.velmor.test/profile");
  EXPECT_EQ(refusal, "The content asset is invalid: This endpoint cannot be cached.");
  EXPECT_EQ(failureOf(replies.getCachedResponse("https://api.velmor.test/profile", account())), refusal);
  EXPECT_TRUE(std::filesystem::is_empty(transit));
}
