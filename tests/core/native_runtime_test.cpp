/*
 * Checks how NativeRuntime passes links on to the page. While the page is not ready, links wait in
 * a queue that setReady(true) returns; once it is ready, each link goes out as a DeepLinkArrived
 * event instead. Events are delivered by the loop, so tests call runReady before they look at
 * announced. Time comes from a played clock that moves only when a test turns it.
 */
#include "core/native_runtime.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/identifiers.h"
#include "core/notifications.h"
#include "support/loop.h"
#include "support/played_clock.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

class NativeRuntimeTest : public testing::Test {
 protected:
  bool open(const std::string& path) { return runtime.open(*Url::parse("https://app.velmor.test" + path)); }
  static std::vector<std::string> paths(const std::vector<Json>& links) {
    std::vector<std::string> all;
    for (const auto& link : links) all.push_back(link.at("path"));
    return all;
  }
  using Paths = std::vector<std::string>;

  PlayedClock clock;
  // Declared after clock, because the runtime is built with a reference to it.
  NativeRuntime runtime{clock};
  std::vector<Json> announced;
  // Declared last and so destroyed first: the callback writes to announced, which must outlive it.
  Observer links = observe<DeepLinkArrived>([this](const auto& event) { announced.push_back(event.link); });
};

}  // namespace

TEST_F(NativeRuntimeTest, KeepsTheNewestLinksUntilThePageIsReady) {
  // The queue holds 32 links, so the 33rd pushes out /library/1.
  for (int i = 1; i <= 33; ++i) EXPECT_TRUE(open("/library/" + std::to_string(i)));
  EXPECT_FALSE(open("/admin"));
  // Draining gives nothing before the page is ready, and the links stay queued.
  EXPECT_TRUE(runtime.drainLinks().empty());
  const auto kept = runtime.setReady(true);
  ASSERT_EQ(kept.size(), 32U);
  EXPECT_EQ(kept.front().at("path"), "/library/2");
  EXPECT_EQ(kept.back().at("path"), "/library/33");
  EXPECT_TRUE(runtime.drainLinks().empty());
  runReady();
  // Links handed over by setReady are not announced as well.
  EXPECT_TRUE(announced.empty());
}

TEST_F(NativeRuntimeTest, AnnouncesALinkToAReadyPage) {
  runtime.setReady(true);
  EXPECT_TRUE(runtime.open(*Url::parse("velmorlaw://library?tab=x"), "integration"));
  runReady();
  ASSERT_EQ(announced.size(), 1U);
  auto link = announced.front();
  EXPECT_TRUE(isUuid(link.at("id").get<std::string>()));
  // The id is new each time, so it is checked for its form and removed before the exact
  // comparison.
  link.erase("id");
  EXPECT_EQ(
      link,
      Json({{"path", "/library?tab=x"}, {"source", "integration"}, {"receivedAt", "2026-01-02T00:00:00Z"}}));
  EXPECT_TRUE(runtime.drainLinks().empty());
}

TEST_F(NativeRuntimeTest, DropsARepeatWithinThreeSeconds) {
  // The comparison uses the filtered path: script is dropped, so this link and the plain /library
  // are the same.
  EXPECT_TRUE(open("/library?script=1"));
  clock.turn(2999ms);
  // A repeat still returns true, since the link was acceptable, but it is not queued.
  EXPECT_TRUE(open("/library"));
  EXPECT_EQ(paths(runtime.setReady(true)), Paths{"/library"});
  // Now 3000 ms have passed since the first link. The repeat at 2999 ms did not start the wait
  // anew.
  clock.turn(1ms);
  open("/library");
  runReady();
  EXPECT_EQ(paths(announced), Paths{"/library"});
  // Resetting also forgets the last link, so the same path passes again with no time gone by.
  runtime.reset();
  EXPECT_FALSE(runtime.isReady());
  open("/library");
  EXPECT_EQ(paths(runtime.setReady(true)), Paths{"/library"});
}

TEST_F(NativeRuntimeTest, KeepsAnAcceptablePathToReturnTo) {
  runtime.setReady(false, "/library");
  runtime.setReady(false);
  runtime.setReady(false, "/admin");
  // Pasted after the origin, this text would make other.test the host.
  runtime.setReady(false, "@other.test/ask");
  runtime.setRetryPath("no path");
  EXPECT_EQ(runtime.currentRetryPath(), "/library");
  runtime.setReady(true, "/drafting");
  EXPECT_EQ(runtime.currentRetryPath(), std::nullopt);
}

TEST_F(NativeRuntimeTest, RoutesAfterASignInToTheNewestLinkOrThePathToReturnTo) {
  runtime.setReady(true);
  runtime.routeAfterSignIn();
  runtime.setRetryPath("/drafting");
  runtime.routeAfterSignIn();
  runReady();
  // With no path to return to, /ask is used.
  EXPECT_EQ(paths(announced), (Paths{"/callback?returnPath=/ask", "/callback?returnPath=/drafting"}));
  EXPECT_EQ(announced.front().at("source"), "nativeLogin");

  runtime.setReady(false);
  open("/library?id=1");
  runtime.routeAfterSignIn();
  // The waiting link becomes the returnPath, with its "=" escaped so that it stays inside one
  // query item.
  EXPECT_EQ(paths(runtime.setReady(true)), (Paths{"/library?id=1", "/callback?returnPath=/library?id%3D1"}));
}

TEST_F(NativeRuntimeTest, TellsWhatChangedOnEveryCall) {
  std::vector<bool> ready;
  std::vector<bool> active;
  const auto readiness =
      observe<RuntimeReadinessChanged>([&](const auto& event) { ready.push_back(event.ready); });
  const auto lifecycle =
      observe<RuntimeLifecycleChanged>([&](const auto& event) { active.push_back(event.isActive); });
  runtime.setReady(true);
  runtime.setForeground(false);
  runtime.setForeground(false);
  runtime.reset();
  runReady();
  // reset() reports the loss of readiness but leaves the foreground state alone and sends no
  // lifecycle event.
  EXPECT_EQ(ready, (std::vector{true, false}));
  EXPECT_EQ(active, (std::vector{false, false}));
  EXPECT_FALSE(runtime.isForeground());
}

TEST_F(NativeRuntimeTest, LosesNoLinkWhenThreadsMeet) {
  std::vector<Json> collected;
  {
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread) {
      threads.emplace_back([this, thread] {
        // Four threads open 8 distinct paths each. That makes 32, the size of the queue, so
        // neither the limit nor the repeat rule can drop one.
        for (int i = 0; i < 8; ++i) open("/library/" + std::to_string(thread) + "/" + std::to_string(i));
      });
    }
    for (int i = 0; i < 50; ++i)
      std::ranges::move(runtime.setReady(i % 2 == 0), std::back_inserter(collected));
  }
  // The inner block has joined the threads, so this call collects whatever still waits.
  std::ranges::move(runtime.setReady(true), std::back_inserter(collected));
  runReady();
  EXPECT_EQ(collected.size() + announced.size(), 32U);
}
