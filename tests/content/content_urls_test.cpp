#include "content/content_urls.h"

#include <gtest/gtest.h>

#include "content/content_world.h"
#include "core/text.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

class ContentURLs : public testing::Test, protected ContentWorld {
 protected:
  std::string issue() { return urls.url({.account = account(), .asset = {.id = "a"}}); }
  bool isGood(const std::string& url) const {
    return attempt([&] { urls.asset(url); });
  }
};

}  // namespace

TEST_F(ContentURLs, AreGoodForTwelveHours) {
  const auto first = issue();
  EXPECT_TRUE(matches(first, "velmor-content://asset/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}")) << first;
  EXPECT_NE(issue(), first);
  EXPECT_EQ(urls.asset(first).asset.id, "a");
  clock.turn(12h - 1s);
  EXPECT_TRUE(isGood(first));
  clock.turn(1s);
  EXPECT_FALSE(isGood(first));
}

TEST_F(ContentURLs, CannotBeChangedOrGuessed) {
  const auto url = issue();
  const auto ticket = url.substr(url.rfind('/'));
  for (const auto& other : {url + "?a", url + "#a", url + "/", "velmor-content://asset/more" + ticket,
                            "velmor-content://other" + ticket, std::string("velmor-content://asset/")}) {
    EXPECT_FALSE(isGood(other)) << other;
  }
  EXPECT_TRUE(isGood(url));
}

TEST_F(ContentURLs, EndWithTheirAccount) {
  const auto url = issue();
  accounts.deactivate();
  EXPECT_FALSE(isGood(url));
  signIn("ada");
  const auto next = issue();
  runReady();
  EXPECT_FALSE(isGood(url));
  EXPECT_TRUE(isGood(next));
}

TEST_F(ContentURLs, GiveWayToNewOnesWhenThereAreTooMany) {
  const auto first = issue();
  clock.turn(1s);
  const auto second = issue();
  for (int i = 2; i < 10'001; ++i) issue();
  EXPECT_FALSE(isGood(first));
  EXPECT_TRUE(isGood(second));
}
