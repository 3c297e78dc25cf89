#include "browser/scc_workflows.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cerrno>
#include <map>
#include <system_error>

#include "browser/scc_operations.h"
#include "core/auth_failure.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "research/facet_paths.h"
#include "support/loop.h"
#include "support/played_browser_window.h"
#include "support/played_clock.h"
#include "support/played_key_store.h"
#include "support/played_tab.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kLate = "The page did not become ready. Retry or continue in the browser.";
constexpr auto kSignIn = "Sign in to SCC Online here, or save a login in Computer Use → Connections.";

/// The workflows on pages that the test plays, with a clock that it turns.
class Workflows : public testing::Test {
 protected:
  Workflows() {
    tab->answer = [this](Json message) -> Task<Json> { co_return co_await answer(message["type"]); };
    state.tabs.add(tab);
    await(logins.save(SCCCredentials{"ada", "secret", false}, holder.account));
  }

  OfflineAccount activated() {
    await(accounts.activateAccount("ada"));
    return accounts.requireAccount();
  }
  /// `replies` holds what the page says to a command; an empty object to any other.
  Task<Json> answer(std::string command) {
    if (command == hangsAt) co_await Completion<>().wait();
    if (command == "SCC_RUN_KEYWORD_SEARCH") tab->url = onSite(resultsPath);
    co_return replies.contains(command) ? replies[command] : Json::object();
  }
  std::vector<std::string> commands() const {
    std::vector<std::string> types;
    for (const auto& call : tab->calls) types.push_back(call["type"].get<std::string>().substr(4));
    return types;
  }

  template <class Work>
  Running<std::string> begin(const Work& work) {
    auto running = spawn([work]() -> Task<std::string> {
      const auto done = co_await outcome(work());
      co_return done.succeeded() ? "done" : userText(done.failure(), "other failure");
    });
    runReady();
    return running;
  }
  void pass(Clock::Duration duration) {
    for (Clock::Duration passed{}; passed < duration; passed += 250ms) {
      clock.turn(250ms);
      runReady();
    }
  }
  Running<std::string> signIn() {
    return begin([this]() -> Task<> { co_await site.signIn.prepareRun(holder); });
  }
  /// As the executor of runs does, with every step that it takes.
  Task<> wholeRun() {
    const Json request{{"query", "rent"}, {"autonomous", true}, {"searchWithin", {"arrears"}}};
    co_await site.signIn.prepareRun(holder);
    co_await site.search.searchOverview(request, holder);
    co_await site.search.readFacets(holder);
    const Json options{{"autonomous", true}, {"facetPaths", {{"Delhi"}}}, {"sortOrder", "relevance"}};
    co_await site.search.extractResults(options, holder, [](auto) -> Task<> { co_return; });
  }

  PlayedKeyStore keys;
  MobileAccountCoordinator accounts{keys};
  SCCCredentialStore logins{keys, accounts};
  PlayedClock clock;
  TemporaryFolder transit;
  SCCBrowserState state;
  SCCPages pages{state, accounts, clock};
  PlayedBrowserWindow window;
  SCCWorkflows site{{{state, pages, window, clock}, logins, transit.path()}};
  SCCHolder holder{activated(), "run"};
  std::shared_ptr<PlayedTab> tab = std::make_shared<PlayedTab>(onSite("/"));
  std::map<std::string, Json> replies{{"SCC_GET_AUTH_STATE", {{"state", "authenticated"}}}};
  std::string hangsAt, resultsPath = "/Members/SearchResult.aspx";
};

}  // namespace

TEST_F(Workflows, GiveTheBrowserToOneRunAtATime) {
  EXPECT_EQ(await(signIn()), "done");
  EXPECT_TRUE(state.isHeldByRun());
  EXPECT_EQ(await(signIn()), kBrowserBusy);
  site.signIn.releaseRun("other");
  EXPECT_TRUE(state.isHeldBy("run"));
  site.signIn.releaseRun("run");
  EXPECT_FALSE(state.isHeld());
  state.operationID = "person";
  EXPECT_EQ(await(signIn()), kBrowserBusy);
  state.operationID.reset();

  // A run that ends late leaves the next one alone.
  hangsAt = "SCC_GET_AUTH_STATE";
  auto late = signIn();
  state.release();
  state.hold("next", SCCBrowserState::Kind::run);
  late.cancel();
  runReady();
  EXPECT_TRUE(late.ended() && state.isHeldBy("next"));
}

TEST_F(Workflows, AskAgainForAFirstPageThatFailedToCome) {
  tab->url.clear();
  EXPECT_EQ(await(signIn()), "done");
  EXPECT_EQ(tab->loads, std::vector{onSite("/")});
}

TEST_F(Workflows, TakeASiteThatKeepsSilentForALostNetwork) {
  tab->loading = true;
  auto signing = signIn();
  pass(46s);
  EXPECT_EQ(await(signing), SCCSiteAway().text());
  // Or the next attempt would wait for the same page.
  EXPECT_EQ(tab->stops, 1);
}

/// Each could be one too many for an account that the site locks.
TEST_F(Workflows, RepeatALoginWithoutAnAnswerOnce) {
  replies["SCC_GET_AUTH_STATE"] = {{"state", "login_required"}};
  const auto lost = SCCSiteAway().text();
  const auto logIn = [this](const std::function<void()>& happens) {
    auto signing = signIn();
    happens();
    pass(91s);
    return await(signing);
  };
  const auto drops = [this] { tab->failed = true; };
  const auto logins = [this] { return std::ranges::count(commands(), "LOGIN"); };
  EXPECT_EQ(logIn(drops), lost);
  EXPECT_EQ(logIn([this] { tab->loading = true; }), SCCSiteAway().text());
  EXPECT_EQ(tab->stops, 1);
  tab->loading = false;
  EXPECT_EQ(logIn(drops), kSignIn);
  EXPECT_EQ(logins(), 2);
  site.signIn.personAsks();
  EXPECT_EQ(logIn(drops), lost);
  // The answer, late.
  replies["SCC_GET_AUTH_STATE"] = {{"state", "invalid_login"}};
  EXPECT_EQ(logIn(drops), kSignIn);
  EXPECT_EQ(logins(), 3);
}

/// Nor would the site take it the next time, but lock the account.
TEST_F(Workflows, SendNoLoginAgainThatTheSiteHasRefused) {
  const auto signInAt = [this](const char* state) {
    replies["SCC_GET_AUTH_STATE"] = {{"state", state}};
    site.signIn.personAsks();
    tab->calls.clear();
    const auto end = await(signIn());
    site.signIn.releaseRun("run");
    return end + (std::ranges::count(commands(), "LOGIN") > 0 ? ", sent" : "");
  };
  // What somebody else has typed there says nothing of the saved login.
  EXPECT_EQ(signInAt("invalid_login"), kSignIn + std::string(", sent"));
  EXPECT_EQ(signInAt("login_required"), kSignIn);
  await(logins.setClosePreviousSession(true, holder.account));
  EXPECT_EQ(signInAt("invalid_login"), kSignIn);

  await(logins.save("ada", "secret", false, holder.account));
  EXPECT_EQ(signInAt("invalid_login"), kSignIn + std::string(", sent"));
  EXPECT_EQ(signInAt("authenticated"), "done");
  EXPECT_EQ(signInAt("invalid_login"), kSignIn + std::string(", sent"));
}

TEST_F(Workflows, GiveUpOnASignInThatDoesNotSettle) {
  replies["SCC_GET_AUTH_STATE"] = {{"state", "login_required"}};
  const auto signing = signIn();
  EXPECT_EQ(tab->calls[1]["credentials"], (Json{{"username", "ada"}, {"password", "secret"}}));
  pass(10s);
  // The old page may never answer again.
  hangsAt = "SCC_GET_AUTH_STATE";
  pass(79s);
  EXPECT_FALSE(signing.ended());
  pass(2s);
  EXPECT_EQ(await(signing), kLate);
  EXPECT_FALSE(state.isHeld());
}

TEST_F(Workflows, LookForTheMembersPagesOnceALoginLeadsElsewhere) {
  tab->answer = [this](Json message) -> Task<Json> {
    const auto logins = std::ranges::count(commands(), "LOGIN");
    const bool isInside = logins && tab->loads.size() > 1;
    if (message["type"] != "SCC_GET_AUTH_STATE") co_return Json::object();
    co_return Json{{"state", isInside ? "authenticated" : logins ? "anonymous" : "login_required"}};
  };
  tab->load(onSite("/login"));
  const auto signing = signIn();
  pass(6s);
  EXPECT_EQ(await(signing), "done");
  EXPECT_EQ(tab->loads.back(), onSite("/Members/Search.aspx"));
}

TEST_F(Workflows, EndARunAtOnceWhereverItIsCancelled) {
  auto whole = begin([this]() -> Task<> { co_await wholeRun(); });
  EXPECT_EQ(await(whole), "done");
  const auto all = commands();
  EXPECT_EQ(all,
            (std::vector<std::string>{"GET_AUTH_STATE", "RUN_KEYWORD_SEARCH", "WAIT_FOR_FACET_TREE",
                                      "SEARCH_WITHIN_RESULTS", "READ_SEARCH_OVERVIEW", "READ_FACETS",
                                      "APPLY_FACETS", "APPLY_SORT", "LOAD_MORE_RESULTS", "EXTRACT_RESULTS"}));
  for (const auto& command : all) {
    site.signIn.releaseRun("run");
    hangsAt = "SCC_" + command;
    tab->calls.clear();
    auto running = begin([this]() -> Task<> { co_await wholeRun(); });
    EXPECT_EQ(commands().back(), command);
    running.cancel();
    runReady();
    EXPECT_TRUE(running.ended()) << command;
    pass(1s);
    EXPECT_EQ(commands().back(), command);
  }
}

TEST_F(Workflows, OutliveASiteThatClosesItsLastTab) {
  tab->answer = [this](auto) -> Task<Json> {
    state.tabs.closeAll();
    co_return Json::object();
  };
  EXPECT_EQ(await(signIn()), SCCSiteAway().text());
}

TEST_F(Workflows, TakeRemarksOfThePageSeriouslyOnlyInRuns) {
  state.hold("run", SCCBrowserState::Kind::run);
  replies["SCC_RUN_KEYWORD_SEARCH"] = {{"warnings", {"b", "a"}}};
  replies["SCC_EXTRACT_RESULTS"] = {{"items", Json::array()}, {"warnings", {"a"}}};
  await(site.search.showResults({{"query", "rent"}}, holder));
  const auto found = await(site.search.extractResults({{"query", "rent"}}, holder));
  EXPECT_EQ(found, (Json{{"items", Json::array()},
                         {"source", "scc"},
                         {"capturedAt", "2026-01-02T00:00:00Z"},
                         {"warnings", {"a", "b"}}}));
  EXPECT_THROW(await(site.search.searchOverview({{"query", "rent"}, {"autonomous", true}}, holder)),
               SCCExecutionFailure);
  EXPECT_THROW(await(site.search.showResults({{"query", " "}}, holder)), DesktopFailure);

  resultsPath = "/Members/Search.aspx";
  const auto lost =
      begin([this]() -> Task<> { co_await site.search.showResults({{"query", "rent"}}, holder); });
  pass(46s);
  EXPECT_EQ(await(lost), kLate);
}

TEST_F(Workflows, AskForAFilterAgainOnThePageThatItHasLoaded) {
  state.hold("run", SCCBrowserState::Kind::run);
  tab->url = onSite(resultsPath);
  const Json paths = Json::array({Json::array({"Delhi"})});
  tab->answer = [](Json message) -> Task<Json> {
    const bool loads = message["type"] == "SCC_APPLY_FACETS" && message["pressed"].empty();
    co_return loads ? Json{{"pressed", message["facetPaths"]}} : Json::object();
  };
  const auto running =
      begin([&]() -> Task<> { co_await site.search.extractResults({{"facetPaths", paths}}, holder); });
  pass(1s);
  EXPECT_EQ(await(running), "done");
  EXPECT_EQ(commands(), (std::vector<std::string>{"APPLY_FACETS", "APPLY_FACETS", "LOAD_MORE_RESULTS",
                                                  "EXTRACT_RESULTS"}));
  EXPECT_EQ(tab->calls[1]["pressed"], paths);
}

/// Sites keep them for the next search, also the person's own.
TEST_F(Workflows, TakeTheFiltersOfARunOffAgain) {
  const Json paths = Json::array({Json::array({"Delhi"})});
  tab->answer = [this](Json message) -> Task<Json> {
    if (message["type"] == "SCC_APPLY_FACETS") co_return Json{{"applied", message["facetPaths"]}};
    co_return co_await answer(message["type"]);
  };
  const auto takenOff = [&] {
    const auto last = std::ranges::find(tab->calls.rbegin(), tab->calls.rend(), "SCC_APPLY_FACETS",
                                        [](const Json& call) { return call["type"]; });
    return last != tab->calls.rend() && (*last)["facetPaths"].empty() && (*last)["applied"] == paths;
  };
  const auto run = [this] { return begin([this]() -> Task<> { co_await wholeRun(); }); };
  EXPECT_EQ(await(run()), "done");
  EXPECT_TRUE(takenOff());
  site.signIn.releaseRun("run");

  hangsAt = "SCC_EXTRACT_RESULTS";
  auto cancelled = run();
  cancelled.cancel();
  runReady();
  EXPECT_FALSE(takenOff());
  hangsAt.clear();
  state.release();
  state.hold("run", SCCBrowserState::Kind::run);
  await(site.search.showResults({{"query", "rent"}}, holder));
  EXPECT_TRUE(takenOff()) << "With the next search.";
}

TEST_F(Workflows, DoNotWaitForAPageThatFailedToCome) {
  state.hold("run", SCCBrowserState::Kind::run);
  tab->loading = true;
  const auto lost = begin([this]() -> Task<> { co_await site.citations.find("(2002) 44 SCC 4", holder); });
  tab->loading = false;
  tab->failed = true;
  pass(1s);
  EXPECT_TRUE(lost.ended());
  EXPECT_TRUE(tab->calls.empty()) << "The form that is there may be an old one.";
}

TEST_F(Workflows, WaitForNoJudgementThatTheSiteDoesNotHave) {
  state.hold("run", SCCBrowserState::Kind::run);
  const auto looking = begin([this]() -> Task<> { co_await site.citations.find("(2002) 44 SCC 4", holder); });
  pass(10s);
  EXPECT_FALSE(looking.ended());
  replies["SCC_READ_EXECUTION_PROGRESS"] = {{"failed", true}};
  pass(1s);
  EXPECT_TRUE(looking.ended());
}

TEST_F(Workflows, LeaveThePdfToThePersonWhereTheSiteWantsThem) {
  state.hold("run", SCCBrowserState::Kind::run);
  const auto fetch = [this] {
    return begin([this]() -> Task<> { co_await site.pdf.providerPDF(Json::object(), holder); });
  };
  EXPECT_EQ(await(fetch()), "SCC changed the open judgement. Please reopen this finding.");
  for (const auto& [clicked, path, hint] : std::initializer_list<std::tuple<bool, const char*, const char*>>{
           {false, "/Members/NoteView.aspx",
            "Choose Save Document on SCC to finish, or cancel this download."},
           {true, "/Members/NoteView.aspx",
            "Finish in SCC. Open Full Screen if needed, then choose Save Document."},
           {true, "/Members/Print.aspx", "SCC is preparing the PDF. Confirm the full judgement if asked."},
       }) {
    tab->url = onSite(path);
    replies["SCC_TRIGGER_PDF"] = {{"verified", true}, {"clicked", clicked}};
    const auto fetching = fetch();
    pass(6s);
    EXPECT_EQ(window.said.back(), hint);
    EXPECT_TRUE(window.isInFront);
    EXPECT_EQ(await(fetch()), DesktopFailure::invalidInput().text());
    pass(175s);
    EXPECT_EQ(await(fetching), "SCC did not finish the download. Your findings are still saved.");
    EXPECT_FALSE(window.isInFront || state.awaitsPDF() || window.cancelDownload);
  }

  const auto fetching = fetch();
  EXPECT_TRUE(window.cancelDownload);
  SCCOperations(state, window).cancel(false);
  EXPECT_EQ(await(fetching), DesktopFailure::cancelled().text());
  EXPECT_FALSE(window.cancelDownload);
}

TEST_F(Workflows, TellAPersonWhoseDiskIsFull) {
  SCCOperations operations(state, window);
  operations.start([]() -> Task<> {
    co_await stopIfCancelled();
    throw std::system_error(ENOSPC, std::generic_category());
  });
  runReady();
  ASSERT_FALSE(window.said.empty());
  EXPECT_EQ(window.said.back(), OfflineError::diskFull().text());
}

TEST_F(Workflows, MakeRoomForTheWindowOfAJudgement) {
  state.hold("run", SCCBrowserState::Kind::run);
  const auto lookUp = [this] {
    return begin([this]() -> Task<> { co_await site.citations.find("(2002) 44 SCC 4", holder); });
  };
  const auto fill = [this](const char* path) {
    while (state.tabs.all().size() < 12) state.tabs.add(std::make_shared<PlayedTab>(onSite(path)));
    state.tabs.activate(tab);
  };
  fill("/Members/FindByCitation.aspx");
  auto looking = lookUp();
  EXPECT_EQ(state.tabs.all(), std::vector<SCCTabs::Tab>{tab});
  looking.cancel();
  runReady();

  fill("/Members/NoteView.aspx");
  EXPECT_EQ(await(lookUp()), kNoMoreTabs);
  const auto save = begin([this]() -> Task<> { co_await site.pdf.providerPDF(Json::object(), holder); });
  EXPECT_EQ(await(save), kNoMoreTabs);
  EXPECT_EQ(state.tabs.all().size(), 12U);
}

TEST_F(Workflows, LookForASavedSourceWithEightSearchesAtMost) {
  const Json source{{"citation", "(2002) 44 SCC 4"}, {"doi", "1"}, {"identity", {{"key", "k"}}}};
  const auto open = [this](const Json& saved, bool verify) {
    return begin([this, saved, verify]() -> Task<> {
      const std::vector<Json> queries(10, {{"query", "rent"}});
      co_await site.storedSources.openStoredSource(saved, queries, Json::object(), holder.account, verify);
    });
  };
  EXPECT_EQ(await(open({{"citation", "c"}, {"doi", "1"}, {"identity", Json::object()}}, false)),
            DesktopFailure::unsupported().text());
  EXPECT_TRUE(tab->calls.empty());

  // The site lists the source, but opens another document.
  replies["SCC_EXTRACT_RESULTS"] = {{"items", {{{"doi", "2"}}, {{"doi", "1"}}}}};
  replies["SCC_OPEN_STORED_SOURCE"] = {{"identity", {{"verified", true}, {"key", "other"}}}};
  const auto opening = open(source, false);
  EXPECT_FALSE(opening.ended());
  pass(21s);
  const auto end = await(opening);
  EXPECT_EQ(end,
            "SCC could not reopen this saved source. Its saved excerpts and headnotes "
            "remain available on this computer.");
  EXPECT_EQ(window.said.back(), end);
  EXPECT_TRUE(window.isInFront);
  const auto sent = commands();
  EXPECT_EQ(std::ranges::count(sent, "RUN_KEYWORD_SEARCH"), 8);
  EXPECT_EQ(std::ranges::count(sent, "OPEN_STORED_SOURCE"), 8);
  EXPECT_FALSE(state.isHeld());

  // Or it lists cases by their names alone.
  tab->calls.clear();
  replies["SCC_EXTRACT_RESULTS"] = {{"items", {{{"doi", ""}}, {{"doi", ""}}}}};
  const auto named = open(source, false);
  pass(21s);
  EXPECT_EQ(await(named), end);
  EXPECT_EQ(std::ranges::count(commands(), "OPEN_STORED_SOURCE"), 8);

  auto cancelled = open(source, true);
  pass(1s);
  cancelled.cancel();
  runReady();
  EXPECT_TRUE(cancelled.ended() && !state.isHeld());

  // What the person has begun since has a status of its own.
  const auto interrupted = open(source, true);
  SCCOperations(state, window).cancel(false);
  state.hold("next", SCCBrowserState::Kind::person);
  window.say("Searching SCC…");
  pass(1s);
  EXPECT_TRUE(interrupted.ended());
  EXPECT_EQ(window.said.back(), "Searching SCC…");
  state.release();

  replies["SCC_GET_AUTH_STATE"] = {{"state", "needs_otp"}};
  EXPECT_EQ(await(open(source, false)), window.said.back());
  EXPECT_TRUE(window.isInFront) << "Only there the person can sign in.";
}
