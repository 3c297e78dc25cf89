#include "browser/scc_web_tab.h"

#include <gtest/gtest.h>

#include "core/desktop_failure.h"
#include "support/fake_clock.h"
#include "support/in_page.h"
#include "support/played_tab.h"
#include "support/played_web.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

/// Does with the page what the message says.
constexpr auto kAdapter = R"(
  window.__velmorSCC = async (message) => {
    if (message.fail) throw new Error(message.fail);
    if (message.wait) await new Promise(() => {});
    if (message.leave) {
      const left = new Promise((done) => addEventListener('pagehide', () => done({left: location.pathname})));
      location = message.leave;
      return await left;
    }
    if (message.size) return {text: 'x'.repeat(message.size)};
    return 'reply' in message ? message.reply : {at: location.pathname};
  };)";

class WebTab : public testing::Test {
 protected:
  WebTab() {
    gtk_init();
    for (const auto* path : {"/", "/next"}) web.pages[onSite(path)] = {.body = "<title>page</title>"};
    web.pages[onSite("/silent")] = {.silent = true};
    web.route.applyTo(session.get());
    tab = newTab();
  }

  std::unique_ptr<SCCWebTab> newTab(const std::string& adapter = kAdapter) {
    return std::make_unique<SCCWebTab>(std::make_shared<SCCTabConfiguration>(session, adapter), clock);
  }
  void open(const std::string& path) {
    tab->load(onSite(path));
    EXPECT_TRUE(tab->isLoading());
    runUntil([&] { return !tab->isLoading(); });
  }
  Json call(Json message = Json::object()) { return await(tab->call(std::move(message))); }
  std::string failureOf(Json message = Json::object()) {
    try {
      return "answered " + call(std::move(message)).dump();
    } catch (const DesktopFailure& failure) {
      return failure.text();
    }
  }
  Running<Json> begin(Json message) {
    const auto running = spawn([this, message]() -> Task<Json> { co_return co_await tab->call(message); });
    runUntil([&] { return call() != nullptr; });
    return running;
  }

  FakeClock clock;
  PlayedWeb web{std::string(build::kResearchHost)};
  Ref<WebKitNetworkSession> session =
      Ref<WebKitNetworkSession>::adopt(webkit_network_session_new_ephemeral());
  std::unique_ptr<SCCWebTab> tab;
};

constexpr auto kCancelled = "The operation was cancelled.";
constexpr auto kGeneral = "An SCC page control was unavailable. Reload or continue manually, then retry.";
constexpr auto kUnsupported = "This operation is unavailable in this app.";

}  // namespace

TEST_F(WebTab, GivesMessagesToTheScriptThatOnlyTheProgramSees) {
  EXPECT_FALSE(tab->address());
  open("/");
  EXPECT_EQ(inPage(tab->widget(), "return typeof window.__velmorSCC"), "undefined");
  EXPECT_EQ(call({{"type", "\"'\\\n\u20ac"}}), (Json{{"at", "/"}}));
  EXPECT_EQ(call({{"reply", {1, nullptr, "a"}}}), (Json{1, nullptr, "a"}));
  EXPECT_EQ(call({{"size", 1'000'000}})["text"].get<std::string>().size(), 1'000'000U);
  EXPECT_EQ(failureOf({{"size", 20'000'000}}), kUnsupported);
  EXPECT_EQ(failureOf({{"fail", "Sorry: Timed out waiting for SCC results. (12)"}}),
            "Timed out waiting for SCC results.");
  EXPECT_EQ(failureOf({{"fail", "secret"}}), kGeneral);

  tab = newTab("this is no script");
  open("/");
  EXPECT_EQ(failureOf(), kGeneral);
}

TEST_F(WebTab, EndsCallsWithTheirPageButHearsWhatItSaysOnLeaving) {
  open("/");
  const auto waits = begin({{"wait", true}});
  EXPECT_EQ(call({{"leave", onSite("/next")}}), (Json{{"left", "/"}}));
  EXPECT_THROW(await(waits), DesktopFailure);
  runUntil([&] { return !tab->isLoading(); });
  EXPECT_EQ(call(), (Json{{"at", "/next"}}));

  const auto closed = begin({{"wait", true}});
  tab->close();
  EXPECT_THROW(await(closed), DesktopFailure);
  EXPECT_EQ(failureOf(), kCancelled);
  EXPECT_FALSE(tab->address());
}

TEST_F(WebTab, ComesBackOnceWhenItsProcessDies) {
  open("/");
  const auto waits = begin({{"wait", true}});
  const auto kill = [&] { webkit_web_view_terminate_web_process(WEBKIT_WEB_VIEW(tab->widget())); };
  kill();
  EXPECT_THROW(await(waits), DesktopFailure);
  runUntil([&] { return tab->address() && !tab->isLoading(); });
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
  kill();
  runUntil([&] { return !tab->address(); });
  EXPECT_EQ(failureOf(), kCancelled);
  EXPECT_FALSE(tab->isLoading());
  tab->reload();
  runUntil([&] { return tab->address() && !tab->isLoading(); });
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
}

TEST_F(WebTab, EndsALoadThatStandsStill) {
  open("/");
  const auto askFor = [&](const char* path) {
    tab->load(onSite(path));
    runUntil([&] { return web.requests.back().ends_with(path); });
  };
  askFor("/silent");
  clock.turn(59s);
  runReady();
  EXPECT_TRUE(tab->isLoading());
  clock.turn(2s);
  runUntil([&] { return !tab->isLoading(); });
  open("/next");

  tab->load(onSite("/"));
  tab->stop();
  EXPECT_FALSE(tab->isLoading());
  open("/");
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
}
