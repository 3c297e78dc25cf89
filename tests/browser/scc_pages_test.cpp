#include "browser/scc_pages.h"

#include <gtest/gtest.h>

#include "browser/scc_pdf_request.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "support/loop.h"
#include "support/played_clock.h"
#include "support/played_key_store.h"
#include "support/played_tab.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kCancelled = "The operation was cancelled.";
constexpr auto kLate = "The page did not become ready. Retry or continue in the browser.";
constexpr auto kWait = "Wait for SCC to finish loading, then retry.";

class Pages : public testing::Test {
 protected:
  Pages() {
    state.hold("run", SCCBrowserState::Kind::person);
    tab = add("/Members/Search.aspx");
  }

  OfflineAccount activated() {
    await(accounts.activateAccount("ada"));
    return accounts.requireAccount();
  }
  std::shared_ptr<PlayedTab> add(const std::string& path) {
    const auto added = std::make_shared<PlayedTab>(path.empty() ? path : onSite(path));
    state.tabs.add(added);
    return added;
  }
  std::string outcomeOf(Running<Json> running) {
    try {
      return await(std::move(running)).dump();
    } catch (const Failure& failure) {
      return failure.text();
    }
  }
  Running<Json> begin(const std::string& command, const Json& payload = Json::object()) {
    auto running = spawn([this, command, payload]() -> Task<Json> {
      co_return co_await pages.send(command, payload, holder);
    });
    runReady();
    return running;
  }
  std::string send(const std::string& command, const Json& payload = Json::object()) {
    return outcomeOf(begin(command, payload));
  }
  /// What the page does when it gets a command.
  void onCall(std::function<void()> act, Json reply = Json::object()) {
    act_ = std::move(act);
    reply_ = std::move(reply);
    tab->answer = [this](auto) -> Task<Json> {
      act_();
      co_return reply_;
    };
  }
  void pass(Clock::Duration duration) {
    for (Clock::Duration passed{}; passed < duration; passed += 250ms) {
      clock.turn(250ms);
      runReady();
    }
  }

  PlayedKeyStore keys;
  MobileAccountCoordinator accounts{keys};
  PlayedClock clock;
  SCCBrowserState state;
  SCCPages pages{state, accounts, clock};
  SCCHolder holder{activated(), "run"};
  std::shared_ptr<PlayedTab> tab;

 private:
  std::function<void()> act_;
  Json reply_;
};

}  // namespace

TEST_F(Pages, CarryCommandsAndCollectWarnings) {
  onCall([] {}, {{"found", true}, {"warnings", {"b", "a"}}});
  EXPECT_EQ(send("SCC_READ_FACETS", {{"type", "other"}, {"terms", {"x"}}}),
            R"({"found":true,"warnings":["b","a"]})");
  EXPECT_EQ(tab->calls.back(), (Json{{"type", "SCC_READ_FACETS"}, {"terms", {"x"}}}));
  send("SCC_READ_FACETS");
  onCall([] {}, {{"warnings", {"c", 1}}});
  send("SCC_READ_FACETS");
  EXPECT_EQ(pages.warnings(), (std::vector<std::string>{"b", "a", "b", "a"}));
  onCall([] {}, {1, 2});
  EXPECT_EQ(send("SCC_READ_FACETS"), "This operation is unavailable in this app.");
}

TEST_F(Pages, WaitForTheShownTabOnlyInARun) {
  tab->loading = true;
  auto waiting = begin("SCC_READ_FACETS");
  const auto other = add("/");
  tab->loading = false;
  pass(44s);
  EXPECT_TRUE(tab->calls.empty());
  state.tabs.activate(tab);
  pass(250ms);
  EXPECT_EQ(outcomeOf(waiting), "{}");

  tab->loading = true;
  waiting = begin("SCC_READ_FACETS");
  pass(46s);
  EXPECT_EQ(outcomeOf(waiting), kLate);
  holder.id.reset();
  EXPECT_EQ(send("SCC_GET_AUTH_STATE"), kWait);
  tab->loading = false;
  tab->url = "about:blank";
  EXPECT_EQ(send("SCC_GET_AUTH_STATE"), kWait);
  state.tabs.closeAll();
  EXPECT_EQ(send("SCC_GET_AUTH_STATE"), kWait);
}

TEST_F(Pages, StopWithTheirRunAndItsAccount) {
  onCall([this] { state.release(); }, {{"warnings", {"late"}}});
  EXPECT_EQ(send("SCC_READ_FACETS"), kCancelled);
  EXPECT_TRUE(pages.warnings().empty());
  EXPECT_EQ(send("SCC_READ_FACETS"), kCancelled);
  EXPECT_EQ(tab->calls.size(), 1U);
  state.hold("run", SCCBrowserState::Kind::person);
  accounts.deactivate();
  EXPECT_EQ(send("SCC_READ_FACETS"), OfflineError::accountChanged().text());
}

TEST_F(Pages, AreLeftOnlyWhereTheCommandLeads) {
  struct Case {
    const char *command, *path;
    bool awaitsPDF, counts;
  };
  for (const auto& [command, path, awaitsPDF, counts] : std::initializer_list<Case>{
           {"SCC_READ_FACETS", "/Members/Search.aspx?again", false, false},
           {"SCC_RUN_KEYWORD_SEARCH", "/Members/SearchResult.aspx?q=1", false, true},
           {"SCC_RUN_KEYWORD_SEARCH", "/Members/NoteView.aspx", false, false},
           {"SCC_LOGIN", "/Members/Any.aspx", false, true},
           {"SCC_CLOSE_PREVIOUS_SESSION", "/", false, false},
           {"SCC_TRIGGER_PDF", "/Members/Print.aspx", true, true},
           {"SCC_TRIGGER_PDF", "/Members/Print.aspx", false, false},
           {"SCC_OPEN_STORED_SOURCE", "/Members/NoteView.aspx", false, true},
           {"SCC_EXTRACT_RESULTS", "/Members/SearchResult.aspx?doc=1", false, true},
       }) {
    tab->url = onSite("/Members/Search.aspx");
    state.awaitPDF(awaitsPDF ? std::make_shared<SCCPdfRequest>("", tab) : nullptr);
    onCall([this, to = path] { tab->url = onSite(to); });
    EXPECT_EQ(send(command), counts ? "{}" : kCancelled) << command << " " << path;
  }
  tab->url = onSite("/Members/Search.aspx");
  onCall([this] { tab->url = "https://other.test/Members/"; });
  EXPECT_EQ(send("SCC_LOGIN"), kCancelled);

  // Nobody has cancelled a research run then: it looks whether it is still signed in.
  state.release();
  state.hold("run", SCCBrowserState::Kind::run);
  tab->url = onSite("/Members/Search.aspx");
  EXPECT_EQ(send("SCC_LOGIN"), DesktopFailure::timeout().text());
}

TEST_F(Pages, OpenWindowsOnlyForTheCommandsThatDo) {
  struct Case {
    const char *command, *path;
    bool isPopup, counts;
  };
  state.awaitPDF(std::make_shared<SCCPdfRequest>("", tab));
  for (const auto& [command, path, isPopup, counts] : std::initializer_list<Case>{
           {"SCC_FIND_BY_CITATION", "", true, true},
           {"SCC_FIND_BY_CITATION", "/Members/NoteView.aspx", true, true},
           {"SCC_FIND_BY_CITATION", "/Members/NoteView.aspx", false, false},
           {"SCC_FIND_BY_CITATION", "/Members/Print.aspx", true, false},
           {"SCC_TRIGGER_PDF", "/Members/Print.aspx", true, true},
           {"SCC_RUN_KEYWORD_SEARCH", "", true, false},
       }) {
    state.tabs.activate(tab);
    onCall([this, to = std::string(path), counted = isPopup] {
      const auto opened = std::make_shared<PlayedTab>(to.empty() ? to : onSite(to));
      counted ? state.tabs.addPopup(opened) : state.tabs.add(opened);
    });
    EXPECT_EQ(send(command), counts ? "{}" : kCancelled) << command << " " << path;
  }
  state.tabs.activate(tab);
  onCall([this] { state.tabs.close(tab); });
  EXPECT_EQ(send("SCC_FIND_BY_CITATION"), kCancelled);
}

TEST_F(Pages, AreOpenedByTheirPath) {
  const auto open = [this] {
    auto running = spawn([this]() -> Task<Json> {
      co_await pages.navigate("/Members/SearchResult.aspx", holder);
      co_return "there";
    });
    runReady();
    return running;
  };
  EXPECT_FALSE(pages.isResultsPageReady());
  EXPECT_EQ(outcomeOf(open()), R"("there")");
  EXPECT_EQ(tab->loads.back(), onSite("/Members/SearchResult.aspx"));
  EXPECT_TRUE(pages.isResultsPageReady());

  tab->loading = true;
  EXPECT_FALSE(pages.isResultsPageReady());
  const auto redirected = open();
  tab->loading = false;
  tab->url = onSite("/");
  pass(46s);
  EXPECT_EQ(outcomeOf(redirected), kLate);
}
