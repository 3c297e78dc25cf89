/*
 * Runs SCCWebTab with a real WebKitGTK view against a played web and a played clock, and checks
 * what it does when pages load, hang, crash, ask, print, open windows or send PDFs. Tests steer
 * the page through messages to its adapter script or through inPage(), and the callbacks of the
 * host note what the tab reports. Time limits pass when a test turns the clock; runUntil() or
 * runReady() then lets the events of WebKit arrive. Where the page or its process needs real time,
 * a test sleeps on the system clock instead.
 */
#include "browser/scc_web_tab.h"

#include <gtest/gtest.h>

#include <regex>

#include "browser/scc_pdf_request.h"
#include "core/desktop_failure.h"
#include "desktop/bring_to_front.h"
#include "desktop/printing.h"
#include "desktop/web_view.h"
#include "places.h"
#include "platform/files.h"
#include "support/in_page.h"
#include "support/played_clock.h"
#include "support/played_tab.h"
#include "support/played_web.h"
#include "support/private_display.h"
#include "support/sound_server.h"
#include "support/web_sheet.h"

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
    if (message.press) document.querySelector('button').click();
    if (message.size) return {text: 'x'.repeat(message.size)};
    if (message.cut) return '😀'.slice(0, 1);
    return 'reply' in message ? message.reply : {at: location.pathname};
  };)";

class WebTab : public testing::Test {
 protected:
  WebTab() {
    gtk_init();
    for (const auto* path : {"/", "/next"}) web.pages[onSite(path)] = {.body = "<title>page</title>"};
    // A request for it is noted but gets no answer, so its load hangs until the tab gives up, is
    // stopped or goes elsewhere.
    web.pages[onSite("/silent")] = {.silent = true};
    web.route.applyTo(session.get());
    tab = newTab();
  }

  // Each tab gets its own configuration but shares the state and the session. Reports of unsaved
  // files and crowded windows count just for the current tab; missed and ended count for whichever
  // tab reports them.
  std::shared_ptr<SCCWebTab> newTab(const std::string& adapter = kAdapter) {
    const SCCTabHost host{.state = state,
                          .mayBrowse = [this] { return isSignedIn; },
                          .openOutside = [this](const auto& url) { outside.push_back(url); },
                          .missed = [this](const auto&) { ++missed; },
                          .ended = [this](const auto&) { ++ended; },
                          .unsaved = [this](const auto& from) { unsaved += from == tab; },
                          .crowded = [this](const auto& from) { crowded += from == tab; },
                          .isWatched =
                              [this] {
                                // Lets a test see that the tab has asked again since a certain
                                // moment.
                                ++looks;
                                return isWatched;
                              }};
    return std::make_shared<SCCWebTab>(std::make_shared<SCCTabConfiguration>(host, session, adapter), clock);
  }
  // Returns when the load has ended, which does not mean that the page came: tests also use it for
  // loads that fail or are refused.
  void open(const std::string& path) {
    tab->load(onSite(path));
    EXPECT_TRUE(tab->isLoading());
    runUntil([&] { return !tab->isLoading(); });
  }
  Json call(Json message = Json::object()) { return await(tab->call(std::move(message))); }
  // An answer comes back as text, too, so that a failed comparison shows what the page said
  // instead.
  std::string failureOf(Json message = Json::object()) {
    try {
      return "answered " + call(std::move(message)).dump();
    } catch (const DesktopFailure& failure) {
      return failure.text();
    }
  }
  // Returns while the call is still running. The empty call after it has to be answered first,
  // which gives the message time to reach the page. The lambda takes a copy of the message,
  // because the call outlasts this method.
  Running<Json> begin(const Json& message) {
    const auto running = spawn([this, message]() -> Task<Json> { co_return co_await tab->call(message); });
    runUntil([&] { return call() != nullptr; });
    return running;
  }

  /// How long the page goes on asking, unseen, until its title says that it is quiet.
  Clock::Duration quietens(const ParentWindow& parent) {
    // Measured on the played clock, which moves 10 ms with each look: a result of 2 s takes at
    // least 200 looks.
    const auto begin = clock.now();
    runUntil([&] {
      EXPECT_FALSE(parent.sheet());
      clock.turn(10ms);  // No faster than the page, which may ask again once it was quiet for a while.
      return tab->title() == "quiet";
    });
    return clock.now() - begin;
  }

  PlayedClock clock;
  PlayedWeb web{std::string(build::kResearchHost), "other.test"};
  SCCBrowserState state;
  bool isSignedIn = true;
  bool isWatched = true;
  int looks = 0;  // whether it is watched
  int missed = 0;
  int ended = 0;
  int unsaved = 0;
  int crowded = 0;
  std::vector<std::string> outside;
  Ref<WebKitNetworkSession> session =
      Ref<WebKitNetworkSession>::adopt(webkit_network_session_new_ephemeral());
  // Declared last and so destroyed first, while the clock, the session and the counters that its
  // callbacks write to still exist.
  std::shared_ptr<SCCWebTab> tab;
};

/// As the only one on the display: nobody else can print.
class WebTabInUse : PrivateDisplay, public WebTab {
 protected:
  // PrivateDisplay is the first base, so its constructor has run before WebTab starts GTK.
  WebTabInUse() {
    open("/");
    adw_window_set_content(ADW_WINDOW(parent.window().get()), tab->widget());
    runUntil([&] { return isInUse(parent.window().get()); });
  }
  // The window is destroyed before the tab, which belongs to the base class, so the view is taken
  // out while both still exist.
  ~WebTabInUse() override { adw_window_set_content(ADW_WINDOW(parent.window().get()), nullptr); }

  /// Lets the page print, and does this meanwhile. The dialog runs a main loop of its own, in which no test's
  /// patience ends: so the steps begin before it.
  void whilePrinting(AsyncFunction<void()> steps) {
    const auto running = spawn([this, steps = std::move(steps)]() -> Task<> {
      while (!parent.sheet()) co_await Clock::system().sleep(10ms);
      co_await steps();
      co_await passUntil([this] { return !parent.sheet(); });
      EXPECT_FALSE(parent.sheet());
      // Reached even if the check above fails, because EXPECT goes on. A dialog left open would
      // keep its main loop running and the test would not end.
      closePrintDialogs();
    });
    // The timer lets the script return before print() blocks the page.
    inPage(tab->widget(), "setTimeout(print)");
    await(running);
  }
  /// At most for some ten seconds.
  static Task<> passUntil(std::function<bool()> holds) {
    for (int i = 0; i < 1000 && !holds(); ++i) co_await Clock::system().sleep(10ms);
  }

  const ParentWindow parent;
};

constexpr auto kCancelled = "The operation was cancelled.";
// Stands in for any error text of the page that is not known to be meant for people.
constexpr auto kGeneral = "An SCC page control was unavailable. Reload or continue manually, then retry.";
constexpr auto kUnsupported = "This operation is unavailable in this app.";

}  // namespace

TEST_F(WebTab, GivesMessagesToTheScriptThatOnlyTheProgramSees) {
  EXPECT_FALSE(tab->address());
  open("/");
  // The adapter lives in a script world of its own, so the scripts of the page find nothing under
  // that name.
  EXPECT_EQ(inPage(tab->widget(), "return typeof window.__velmorSCC"), "undefined");
  // Quotes, a backslash, a line break and a character beyond ASCII must not break the message on
  // its way into the script. The adapter ignores the type and answers with its path.
  EXPECT_EQ(call({{"type", "\"'\\\n\u20ac"}}), (Json{{"at", "/"}}));
  EXPECT_EQ(call({{"reply", {1, nullptr, "a"}}}), (Json{1, nullptr, "a"}));
  // Half of a surrogate pair has no form in UTF-8, so it arrives as the replacement character.
  EXPECT_EQ(call({{"cut", true}}), "\ufffd");
  EXPECT_EQ(call({{"size", 1'000'000}})["text"].get<std::string>().size(), 1'000'000U);
  EXPECT_EQ(failureOf({{"size", 20'000'000}}), kUnsupported);
  // The prefix and the number in brackets are cut off before the text is recognised. An unknown
  // text such as the next one is replaced as a whole.
  EXPECT_EQ(failureOf({{"fail", "Sorry: Timed out waiting for SCC results. (12)"}}),
            "Timed out waiting for SCC results.");
  EXPECT_EQ(failureOf({{"fail", "secret"}}), kGeneral);

  // A script that cannot be parsed does not keep the page from loading, but calls to it fail.
  tab = newTab("this is no script");
  open("/");
  EXPECT_EQ(failureOf(), kGeneral);
}

/// They stand in the page script and in the program. One that differs would silently become the general text.
TEST_F(WebTab, ShowsPeopleWhatThePageScriptMeansForThem) {
  open("/");
  const std::string answers(
      textOf(readFile(VELMOR_SOURCE "/web/native-automation/scc-adapter/answers.js", 10'000)));
  const std::regex quoted(R"re(: "([^"]+)")re");
  const std::sregex_iterator begin(answers.begin(), answers.end(), quoted);
  const std::sregex_iterator end;
  // Without a match the loop below would check nothing and the test would pass.
  EXPECT_NE(begin, end);
  for (auto each = begin; each != end; ++each) {
    const auto text = (*each)[1].str();
    EXPECT_EQ(failureOf({{"fail", text}}), text);
  }
}

TEST_F(WebTab, EndsCallsWithTheirPageButHearsWhatItSaysOnLeaving) {
  open("/");
  const auto waits = begin({{"wait", true}});
  // The page answers from its pagehide event, when the next one is already on its way. That answer
  // must still arrive, although the other open call fails with the page.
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

TEST_F(WebTab, LoadsAgainWhatWasStoppedBeforeItCame) {
  tab->load(onSite("/next"));
  // No page has come yet, so reload() must go by the address that was asked for.
  tab->stop();
  tab->reload();
  // Between the end of the first load and the begin of the second, the tab rests for a moment.
  runUntil([&] { return failureOf() == R"(answered {"at":"/next"})"; });
}

TEST_F(WebTab, LoadsAgainWhatWasOnItsWayWhenItsProcessDied) {
  const auto kill = [&] { webkit_web_view_terminate_web_process(WEBKIT_WEB_VIEW(tab->widget())); };
  tab->load(onSite("/silent"));
  // Makes sure that the process dies in the middle of the load. The page then gets a body, so that
  // the second request is answered.
  runUntil([&] { return !web.requests.empty(); });
  web.pages[onSite("/silent")] = {.body = "at last"};
  kill();
  runUntil([&] { return failureOf() == R"(answered {"at":"/silent"})"; });

  tab = newTab();
  tab->load(onSite("/next"));
  tab->stop();
  kill();
  runReady();
  EXPECT_FALSE(tab->address()) << "It was stopped.";
  tab = newTab();
  // Now mayBrowse says no, and the load ends without a page. Neither that nor a call to the empty
  // tab may be reported as a process that ended.
  isSignedIn = false;
  open("/next");
  failureOf();
  runReady();
  EXPECT_EQ(ended, 0) << "It was refused.";
}

TEST_F(WebTab, LoadsAgainWhatCouldNotBeReached) {
  // Nothing listens there, so each load fails while the pages of the played web stay as they are.
  WebRoute{.proxy = "http://127.0.0.1:1"}.applyTo(session.get());
  open("/next");
  EXPECT_FALSE(tab->address());
  EXPECT_EQ(missed, 1);
  // A process without a page can end, too.
  webkit_web_view_terminate_web_process(WEBKIT_WEB_VIEW(tab->widget()));
  await(Clock::system().sleep(100ms));
  web.route.applyTo(session.get());
  tab->reload();
  runUntil([&] { return failureOf() == R"(answered {"at":"/next"})"; });
  // Neither the end of the empty process nor the successful reload counts as another miss.
  EXPECT_EQ(missed, 1);
}

TEST_F(WebTab, LoadsTheLinkAgainThatFailedAndNotThePageBeforeIt) {
  constexpr auto kForm =
      "const form = document.createElement('form'); form.method = 'post';"
      "form.action = '/next'; document.body.append(form); form.submit()";
  // A plain link that failed is loaded by the reload. A form that was posted must not be sent a
  // second time, so there the reload brings back the page that held it.
  for (const auto& [leaves, comes] : {std::pair("location = '/next'", "/next"), {kForm, "/"}}) {
    open("/");
    WebRoute{.proxy = "http://127.0.0.1:1"}.applyTo(session.get());
    missed = 0;
    inPage(tab->widget(), leaves);
    runUntil([&] { return missed == 1; });
    EXPECT_TRUE(isAt(tab, "/"));
    web.route.applyTo(session.get());
    tab->reload();
    runUntil([&] { return !tab->isLoading(); });
    EXPECT_TRUE(isAt(tab, comes)) << leaves;
  }

  open("/");
  missed = 0;  // The page may have been loaded again before the library took the new proxy.
  inPage(tab->widget(), "location = '/silent'");
  runUntil([&] { return tab->isLoading(); });
  // Just past the limit for a load that stands still: after 59 s it would still be loading.
  clock.turn(61s);
  runUntil([&] { return tab->hasFailed(); });
  EXPECT_EQ(missed, 1);
  tab->reload();
  EXPECT_TRUE(isAt(tab, "/silent"));
}

/// The site can search for other words and lead back to the same address.
TEST_F(WebTab, KnowsResultsAgainOnlyIfTheyWereLoadedAgain) {
  // Leads back to the root, so that a new search ends at the address where the old one stood.
  web.pages[onSite("/search")] = {.status = 302, .headers = {{"Location", "/"}}};
  const Json known = {{"query", "rent"}};
  // Gives the tab a search, lets it load and returns what it still knows. A reload keeps the query
  // but drops yearFrom. The requests are cleared first, so that the one waited for belongs to this
  // load.
  const auto searchAfter = [&](const std::function<void()>& load) {
    open("/");
    tab->search = {{"query", "rent"}, {"yearFrom", 2019}};
    web.requests.clear();
    load();
    runUntil([&] { return !web.requests.empty() && web.requests.back() == "GET " + onSite("/"); });
    runUntil([&] { return !tab->isLoading(); });
    return tab->search;
  };
  EXPECT_EQ(searchAfter([&] { tab->reload(); }), known);
  EXPECT_EQ(searchAfter([&] { inPage(tab->widget(), "location.reload()"); }), known);
  // The first reload hangs and runs into the time limit; the second one succeeds. The failure in
  // between must not make the tab forget its query.
  EXPECT_EQ(searchAfter([&] {
              web.pages[onSite("/")].silent = true;
              tab->reload();
              runUntil([&] { return !web.requests.empty(); });
              clock.turn(61s);
              runUntil([&] { return tab->hasFailed(); });
              web.pages[onSite("/")].silent = false;
              tab->reload();
            }),
            known);
  // Comes back to the same address by way of the redirect. The words may be others now, so nothing
  // may be kept.
  EXPECT_EQ(searchAfter([&] { inPage(tab->widget(), "location = '/search'"); }), Json());
  EXPECT_EQ(searchAfter([&] {
              inPage(tab->widget(),
                     "const form = document.createElement('form'); form.method = 'post';"
                     "form.action = '/search'; document.body.append(form); form.submit()");
            }),
            Json());
}

TEST_F(WebTab, SendsNoLoginAgainForThePageThatAnsweredIt) {
  web.pages[onSite("/")].body = "<form method=post action=/refused><button></button></form>";
  web.pages[onSite("/refused")].body = "<title>refused</title>";
  open("/");
  const auto login =
      spawn([this]() -> Task<> { co_await outcome(tab->call({{"type", "SCC_LOGIN"}, {"press", true}})); });
  runUntil([&] { return tab->title() == "refused" && !tab->isLoading(); });
  tab->reload();
  // The first request fetched the form and the second posted it. The third must be a GET for the
  // page that came in answer, as repeating the POST would send the login again.
  runUntil([&] { return web.requests.size() == 3; });
  EXPECT_EQ(web.requests.back(), "GET " + onSite("/refused"));
}

TEST_F(WebTab, LetsNoSiteAskForAPasswordInADialogOfTheProgram) {
  // The site picks the realm, and a password dialog would show it to the person. The tab shows the
  // body of the 401 response instead and knows it for an error page.
  web.pages[onSite("/locked")] = {
      .body = "<title>locked</title>",
      .status = 401,
      .headers = {{"WWW-Authenticate", "Basic realm=\"Your Velmor.Law password\""}}};
  open("/locked");
  runUntil([&] { return tab->title() == "locked"; });
  EXPECT_TRUE(tab->isErrorPage());
}

TEST_F(WebTab, ComesBackOnceWhenItsProcessDies) {
  open("/");
  const auto waits = begin({{"wait", true}});
  const auto kill = [&] { webkit_web_view_terminate_web_process(WEBKIT_WEB_VIEW(tab->widget())); };
  kill();
  EXPECT_THROW(await(waits), DesktopFailure);
  // After the first death the tab loads its page again by itself, without reporting an end.
  runUntil([&] { return tab->address() && !tab->isLoading(); });
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
  EXPECT_EQ(ended, 0);
  // The second death is reported and the tab stays empty, so a page that kills its process cannot
  // do so in a circle. A reload from outside still brings it back.
  kill();
  runUntil([&] { return ended == 1; });
  EXPECT_FALSE(tab->address());
  EXPECT_EQ(failureOf(), kCancelled);
  EXPECT_FALSE(tab->isLoading());
  // It would keep the keyboard.
  EXPECT_FALSE(gtk_widget_get_can_focus(tab->widget()));
  tab->reload();
  runUntil([&] { return tab->address() && !tab->isLoading(); });
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
  EXPECT_TRUE(gtk_widget_get_can_focus(tab->widget()));
}

TEST_F(WebTab, LeavesAPageThatKeepsItsProcessBusy) {
  open("/");
  const auto waits = begin({{"wait", true}});
  keepBusy(tab->widget());
  tab->load(onSite("/next"));
  // The busy page cannot let go by itself. After 16 s the tab has stopped waiting for it: the open
  // call fails and the new page comes.
  clock.turn(16s);
  EXPECT_THROW(await(waits), DesktopFailure);
  runUntil([&] { return isAt(tab, "/next") && !tab->isLoading(); });
  EXPECT_EQ(call(), (Json{{"at", "/next"}}));
}

TEST_F(WebTab, EndsAPageThatLeavesWorkWithoutAnAnswer) {
  open("/");
  const auto waits = begin({{"wait", true}});
  keepBusy(tab->widget());
  // Each round checks before it turns the clock: the call still waits at 0 s and at 10 s, and has
  // failed once 40 s have passed. The same page is then loaded anew.
  for (const auto span : {10s, 30s}) {
    EXPECT_FALSE(waits.ended());
    clock.turn(span);
    runReady();
  }
  EXPECT_THROW(await(waits), DesktopFailure);
  runUntil([&] { return isAt(tab, "/") && !tab->isLoading(); });
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
}

TEST_F(WebTab, EndsALoadThatStandsStill) {
  open("/");
  const auto askFor = [&](const char* path) {
    tab->load(onSite(path));
    runUntil([&] { return web.requests.back().ends_with(path); });
  };
  askFor("/silent");
  // The limit lies between 59 s and 61 s.
  clock.turn(59s);
  runReady();
  EXPECT_TRUE(tab->isLoading());
  clock.turn(2s);
  runUntil([&] { return !tab->isLoading(); });
  open("/next");

  tab->load(onSite("/"));
  // The load counts as ended at once, before the main loop has run, and the tab can load again
  // afterwards.
  tab->stop();
  EXPECT_FALSE(tab->isLoading());
  open("/");
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
}

TEST_F(WebTab, StaysOnTheSiteAndOpensItsWindowsAsTabs) {
  // Windows that the page opens are added to these tabs, so the tab itself has to be among them.
  state.tabs.add(tab);
  web.pages[onSite("/")].body = R"(
    <a href="https://other.test/">out</a><iframe src="https://other.test/frame"></iframe>
    <script>document.querySelector('a').click()</script>)";
  open("/");
  const auto click = [&] { inPage(tab->widget(), "document.querySelector('a').click()"); };
  // This click passes for a person's and opens the link outside. The page's own click on the same
  // link while loading must not, which is why just one address is expected below.
  click();
  runUntil([&] { return !outside.empty(); });
  inPage(tab->widget(), "location = 'https://other.test/moved'");
  inPage(tab->widget(), "open('https://other.test/window')");

  // A blank window becomes a tab first and is then led to a page of the site. It answers calls
  // like any other tab.
  inPage(tab->widget(), "window.child = open(''); child.location = '/next'");
  runUntil([&] { return isAt(state.tabs.active(), "/next") && !state.tabs.active()->isLoading(); });
  EXPECT_EQ(await(state.tabs.active()->call(Json::object())), (Json{{"at", "/next"}}));
  gpointer view = std::static_pointer_cast<SCCWebTab>(state.tabs.active())->widget();
  // GObject sets the pointer to null when the view goes, so the wait below also proves that the
  // closed tab does not leak its view.
  g_object_add_weak_pointer(G_OBJECT(view), &view);
  EXPECT_EQ(state.tabs.popupCount(), 1);
  inPage(tab->widget(), "child.close()");
  runUntil([&] { return state.tabs.active() == tab && !view; });
  EXPECT_EQ(call(), (Json{{"at", "/"}}));

  EXPECT_EQ(outside, std::vector<std::string>{"https://other.test/"});
  // The foreign frame, the moved page and the foreign window must not even have been asked for.
  for (const auto& request : web.requests)
    EXPECT_EQ(request.find("other.test"), std::string::npos) << request;
  // Once signed out, a load is refused and the page that was there stays.
  isSignedIn = false;
  tab->load(onSite("/next"));
  runUntil([&] { return !tab->isLoading(); });
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
}

/// The view of a closed one can live on for a while.
TEST_F(WebTab, OpensAWindowOfTheSameNameAgain) {
  state.tabs.add(tab);
  open("/");
  std::vector<Ref<GtkWidget>> views;
  for (const int opened : {1, 2}) {
    inPage(tab->widget(), "open('/next', 'Print')");
    runUntil([&] { return isAt(state.tabs.active(), "/next") && !state.tabs.active()->isLoading(); });
    EXPECT_EQ(state.tabs.popupCount(), opened);
    const auto window = state.tabs.active();
    // Keeps the view of the closed window alive on purpose. The second window has the same name
    // and must still become a new tab, so the count goes from 1 to 2.
    views.push_back(Ref<GtkWidget>::keep(std::static_pointer_cast<SCCWebTab>(window)->widget()));
    state.tabs.close(window);
  }
}

TEST_F(WebTab, TellsWhenTheSiteCanOpenNoMoreWindows) {
  state.tabs.add(tab);
  open("/");
  while (state.tabs.all().size() < 11) state.tabs.add(std::make_shared<PlayedTab>());
  // Eleven tabs are there. The first window makes twelve and is no cause for a report; the second
  // is refused, the number stays at twelve and the host is told once.
  for (const int refused : {0, 1}) {
    inPage(tab->widget(), "open('')");
    EXPECT_EQ(state.tabs.all().size(), 12U);
    EXPECT_EQ(crowded, refused);
  }
}

TEST_F(WebTab, GivesTheSiteNoneOfAPersonsRightsWhileItWorksThere) {
  web.pages[onSite("/")].body = R"(
    <a href="https://other.test/">out</a><input type="file"><button>go</button>
    <script>document.querySelector('button').onclick = async () => {
      getSelection().selectAllChildren(document.body);
      const got = [document.execCommand('copy')];
      document.querySelector('a').click();
      document.querySelector('input').click();
      await document.body.requestFullscreen().then(() => got.push('screen'), () => got.push('no screen'));
      document.title = got;
    }</script>)";
  std::vector<std::string> asked;
  const auto note = [&](const char* what) {
    // TRUE tells WebKit that the signal was handled, so no file chooser really opens and the
    // window does not fill the screen.
    return [&asked, what](auto&&...) -> gboolean {
      asked.emplace_back(what);
      return TRUE;
    };
  };
  connect<gboolean(WebKitWebView*, WebKitFileChooserRequest*)>(tab->widget(), "run-file-chooser",
                                                               note("files"));
  connect<gboolean(WebKitWebView*)>(tab->widget(), "enter-fullscreen", note("screen"));
  const ParentWindow parent;
  adw_window_set_content(ADW_WINDOW(parent.window().get()), tab->widget());
  open("/");

  // The click comes from the adapter and not from a person: copying fails, and the link, the file
  // chooser and the full screen have no effect.
  call({{"press", true}});
  runUntil([&] { return !tab->title().empty(); });
  EXPECT_EQ(tab->title(), "false,no screen");
  EXPECT_EQ(outside, std::vector<std::string>{});
  EXPECT_EQ(asked, std::vector<std::string>{});

  // The same click with a person's rights does all of it, which shows that the refusals above do
  // not come from the page.
  inPage(tab->widget(), "document.querySelector('button').click()");
  runUntil([&] { return tab->title() == "true,screen"; });
  EXPECT_EQ(outside, std::vector<std::string>{"https://other.test/"});
  EXPECT_EQ(asked, (std::vector<std::string>{"files", "screen"}));
}

TEST_F(WebTab, KeepsAListWhileJudgementsAreReadFromIt) {
  // The call clicks a button and stays open. The tab, which stops the page from leaving, gives the
  // address to the script in a second message, and this answers the first call.
  constexpr auto kReader = R"(
    let told;
    window.__velmorSCC = async ({button, address}) => {
      if (address) return told(address);
      const answer = new Promise((done) => { told = done; });
      document.querySelector(button).click();
      return {address: await answer, at: location.pathname};
    };)";
  web.pages[onSite("/list")] = {.body = R"(
    <button id="here" onclick='location = "/Members/NoteView.aspx?id=1"'>A v. B</button>
    <button id="there" onclick='window.open("/Members/NoteView.aspx?id=1")'>A v. B</button>
    <button id="empty" onclick='window.open(""); location = "/Members/NoteView.aspx?id=1"'>A v. B</button>)"};
  tab = newTab(kReader);
  state.tabs.add(tab);
  open("/list");
  const Json told{{"address", onSite("/Members/NoteView.aspx?id=1")}, {"at", "/list"}};
  // The judgement is opened in the same window, in a new one, or in the same one after a blank
  // window. Each time the address is told, the list stays and no other tab is left over.
  for (const auto* button : {"#here", "#there", "#empty"}) {
    EXPECT_EQ(call({{"type", "SCC_EXTRACT_RESULTS"}, {"button", button}}), told) << button;
    EXPECT_EQ(state.tabs.all(), std::vector<SCCTabs::Tab>{tab}) << button;
  }
  EXPECT_EQ(state.tabs.popupCount(), 1);
}

TEST_F(WebTab, LetsNoPageLastOrSpeak) {
  const SoundServer sound;
  // Silence is all zeros, so one other sample is enough.
  const auto isLoud = [&] { return std::ranges::any_of(sound.heard(), [](int each) { return each != 0; }); };
  web.pages[onSite("/")].body = R"(
    <title>true</title>
    <script>speechSynthesis.speak(new SpeechSynthesisUtterance('Objection'))</script>
    <script>navigator.serviceWorker.register('/worker.js')</script>)";
  // Answers each request with a page titled false. If it lasted in the session, the tab would show
  // that title instead of the page of the played web.
  web.pages[onSite("/worker.js")] = {.body = R"(
    const page = () => new Response('<title>false</title>', {headers: {'Content-Type': 'text/html'}});
    addEventListener('fetch', (event) => event.respondWith(page()));)",
                                     .type = "text/javascript"};
  open("/");
  await(Clock::system().sleep(2s));
  EXPECT_FALSE(isLoud());

  // As in earlier versions of the program.
  const auto view = makeWebView("network-session", session.get());
  // A plain view in the same session, without the limits of the tab, shows that the checks can
  // fail at all: here the speech is heard, and the second load is answered by the worker.
  const auto load = [&] { webkit_web_view_load_uri(view.get(), onSite("/").c_str()); };
  load();
  runUntil(isLoud);
  inPage(GTK_WIDGET(view.get()), "await navigator.serviceWorker.ready");
  load();
  runUntil([&] { return g_strcmp0(webkit_web_view_get_title(view.get()), "false") == 0; });
  // The worker is now installed in the session that both share, yet the tab must get the real
  // page.
  open("/");
  EXPECT_EQ(inPage(tab->widget(), "return document.title"), "true");
}

TEST_F(WebTab, OpensNoListWhereNobodyCanSeeIt) {
  web.pages[onSite("/")].body = "<input list=known><datalist id=known></datalist>";
  // Gives the view a size although it stands in no window, so that the page is laid out but nobody
  // sees it.
  gtk_widget_allocate(tab->widget(), 900, 600, -1, nullptr);
  open("/");
  inPage(tab->widget(), R"(
    document.querySelector('input').focus();
    document.querySelector('input').value = 'a';
    document.querySelector('datalist').innerHTML = '<option>AIR<option>All')");
  // Real time for the list of suggestions to open, if it would. The answer below shows that the
  // page still works.
  await(Clock::system().sleep(1s));
  EXPECT_EQ(inPage(tab->widget(), "return document.querySelector('input').value"), "a");
}

TEST_F(WebTab, AsksThePersonForThePageUntilThePageIsLeft) {
  open("/");
  const auto answer = [&](const char* script) {
    // A minute passes before each question, so that it does not count as one of a page that keeps
    // asking.
    clock.turn(1min);
    return inPage(tab->widget(), script);
  };
  EXPECT_EQ(answer("return confirm('unseen')"), "false");

  const ParentWindow parent;
  adw_window_set_content(ADW_WINDOW(parent.window().get()), tab->widget());
  // Runs beside the script, because confirm() holds the page, and with it inPage(), until somebody
  // responds.
  const auto respond = [&](const char* response) {
    return spawn([&, response]() -> Task<> {
      while (!parent.sheet()) co_await Clock::system().sleep(10ms);
      adw_message_dialog_response(ADW_MESSAGE_DIALOG(parent.sheet()), response);
    });
  };
  respond("consent");
  EXPECT_EQ(answer("return confirm('Go on?')"), "true");
  respond("refuse");
  EXPECT_EQ(answer("return confirm('Go on?')"), "false");

  // The timer lets inPage() return before the alert holds the page. Ninety lines would make the
  // dialog taller than the screen if it did not limit its height.
  answer("setTimeout(() => alert('left open\\n'.repeat(90)), 300)");
  runUntil([&] { return parent.sheet() != nullptr; });
  EXPECT_LT(gtk_widget_get_height(GTK_WIDGET(parent.sheet())), 600) << "Its button would be out of reach.";
  // Leaving the page must also take away the dialog that it had opened, and the page must answer
  // again afterwards.
  tab->stop();
  tab->reload();
  runUntil([&] { return !parent.sheet() && !tab->isLoading(); });
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
}

TEST_F(WebTab, LetsNoWorkWaitForAPersonWhoIsElsewhere) {
  open("/");
  const ParentWindow parent;
  adw_window_set_content(ADW_WINDOW(parent.window().get()), tab->widget());
  isWatched = false;
  inPage(tab->widget(), "setTimeout(() => alert('later'), 300)");
  // Longer than the 300 ms of the timer, so the alert has been raised by now and is being held
  // back.
  await(Clock::system().sleep(600ms));
  clock.turn(1s);
  runReady();
  EXPECT_FALSE(parent.sheet()) << "It would take the keyboard away.";
  isWatched = true;
  clock.turn(1s);
  runUntil([&] { return parent.sheet() != nullptr; });

  // The alert is open when the person goes away and a run begins. The tab gives it up, as the call
  // could not be answered otherwise.
  isWatched = false;
  state.hold("run", SCCBrowserState::Kind::run);
  clock.turn(1s);
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
  clock.turn(1min);
  // While a run works unwatched, a question is answered with no instead of being shown.
  EXPECT_EQ(inPage(tab->widget(), "return confirm('unseen')"), "false");
  EXPECT_FALSE(parent.sheet());
}

TEST_F(WebTabInUse, LetsNoWorkWaitForAPrintDialogThatWasLeft) {
  Running<Json> work;
  whilePrinting([&]() -> Task<> {
    state.hold("run", SCCBrowserState::Kind::run);
    // Begins while the print dialog holds the page, so it cannot end before the dialog is gone.
    work = spawn([&]() -> Task<Json> { co_return co_await tab->call(Json::object()); });
    // While somebody watches, the dialog stays: the second round begins by checking this. Then
    // nobody does, and whilePrinting() waits for the dialog to close.
    for (const bool isThere : {true, false}) {
      EXPECT_TRUE(parent.sheet());
      isWatched = isThere;
      co_await passUntil([&, before = looks] {
        // Turns the clock just until the tab has asked again whether it is watched. By then it has
        // seen the new value.
        if (looks == before) clock.turn(10s);
        return looks != before;
      });
    }
  });
  EXPECT_EQ(await(work), (Json{{"at", "/"}}));
}

TEST_F(WebTabInUse, DoesNotPrintWhileAPdfIsAwaited) {
  for (const bool isAwaited : {true, false}) {
    state.awaitPDF(isAwaited ? std::make_shared<SCCPdfRequest>("", tab) : nullptr);
    const auto operation =
        Ref<WebKitPrintOperation>::adopt(webkit_print_operation_new(WEBKIT_WEB_VIEW(tab->widget())));
    gboolean isRefused = FALSE;
    // Raised by hand, so that no real dialog opens. TRUE from a handler keeps WebKit from
    // printing.
    g_signal_emit_by_name(tab->widget(), "print", operation.get(), &isRefused);
    EXPECT_EQ(isRefused, isAwaited);
  }
}

TEST_F(WebTabInUse, ClosesThePrintDialogWithItsPage) {
  whilePrinting([&]() -> Task<> {
    // The check that the dialog goes away is made by whilePrinting().
    tab->close();
    co_return;
  });
}

TEST_F(WebTab, FreesThePersonFromAPageThatNeverStopsAsking) {
  open("/");
  const ParentWindow parent;
  adw_window_set_content(ADW_WINDOW(parent.window().get()), tab->widget());
  // Asks four times. The first two alerts are shown and answered below; the third and the fourth
  // must stay unseen.
  inPage(tab->widget(),
         "setTimeout(() => { for (let i = 1; i < 5; ++i) alert(i); document.title = 'quiet' }, 300)");
  for (const auto* text : {"1", "2"}) {
    runUntil([&] { return parent.sheet() != nullptr; });
    EXPECT_STREQ(adw_message_dialog_get_body(ADW_MESSAGE_DIALOG(parent.sheet())), text);
    adw_message_dialog_response(ADW_MESSAGE_DIALOG(parent.sheet()), "consent");
    runUntil([&] { return !parent.sheet(); });
  }
  // Each unseen alert holds the page for at least a second, so two of them take 2 s. Without that
  // pause the page could ask in a tight loop.
  EXPECT_GE(quietens(parent), 2s);
}

TEST_F(WebTab, FreesThePersonFromWindowsThatAskInTurn) {
  const ParentWindow parent;
  // Each alert comes from a tab of its own, so a count kept by one tab would not notice them. The
  // third one is held back because of the two before it.
  const auto alertInNewTab = [&] {
    tab = newTab();
    open("/");
    adw_window_set_content(ADW_WINDOW(parent.window().get()), tab->widget());
    inPage(tab->widget(), "setTimeout(() => { alert('again'); document.title = 'quiet' }, 300)");
  };
  for (int seen = 0; seen < 2; ++seen) {
    alertInNewTab();
    runUntil([&] { return parent.sheet() != nullptr; });
    adw_message_dialog_response(ADW_MESSAGE_DIALOG(parent.sheet()), "consent");
    runUntil([&] { return !parent.sheet(); });
  }
  alertInNewTab();
  EXPECT_GE(quietens(parent), 1s);
}

TEST_F(WebTab, SavesTheOnePdfThatIsAwaited) {
  const TemporaryFolder transit;
  // Neither a finished download nor a refused one may leave anything behind in the folder.
  const auto isClean = [&] { return std::filesystem::is_empty(transit.path()); };
  state.tabs.add(tab);
  web.pages[onSite("/file")] = {.body = "%PDF-1.7 judgement", .type = "application/pdf"};
  web.pages[onSite("/reader")] = {.body = "%PDF-"};
  web.pages[onSite("/false")] = {.body = "%PDF", .type = "application/octet-stream"};
  web.pages[onSite("/large")] = {.body = "%PDF-" + std::string(2000, 'x'), .type = "application/pdf"};
  open("/");
  // Awaits a PDF of at most 1000 bytes, lets the script fetch it and returns its content or the
  // text of the failure. The content is copied while the file is still held.
  const auto receive = [&](const std::string& script) -> std::string {
    state.awaitPDF(std::make_shared<SCCPdfRequest>(transit.path(), tab, 1000));
    inPage(tab->widget(), script);
    try {
      const auto file = await(state.pdf()->file());
      return std::string(textOf(readFile(file.path(), 1000)));
    } catch (const Failure& failure) {
      return failure.text();
    }
  };
  EXPECT_EQ(receive("location = '/file'"), "%PDF-1.7 judgement");
  EXPECT_EQ(receive("open('/file')"), "%PDF-1.7 judgement");
  // A load that turns into a download brings no page, but it must not be reported as a miss.
  EXPECT_EQ(missed, 0) << "Nobody would wait for it any longer.";
  constexpr auto kFromBlob = R"(
    const link = document.createElement('a');
    link.href = URL.createObjectURL(new Blob(['%PDF-blob'], {type: 'application/pdf'}));
    link.download = '../judgement.pdf';
    link.click();)";
  // The suggested name leads out of the folder with its two dots, and the PDF must be received all
  // the same.
  EXPECT_EQ(receive(kFromBlob), "%PDF-blob");
  constexpr auto kReaderCopy = R"(
    const link = document.createElement('a');
    link.href = '/reader';
    link.download = '';
    link.click();)";
  constexpr auto kNoPDF = "SCC sent something else in place of the PDF. Please try again later.";
  // The body begins like a PDF, but it was not sent as one.
  EXPECT_EQ(receive(kReaderCopy), kNoPDF);
  EXPECT_EQ(receive("location = '/false'"), kNoPDF);
  // Its 2005 bytes are more than the 1000 that the request allows.
  EXPECT_EQ(receive("location = '/large'"), "The PDF from SCC is too large to be saved.");

  state.awaitPDF(nullptr);
  EXPECT_EQ(unsaved, 0);
  constexpr auto kInWindow = "open(URL.createObjectURL(new Blob(['%PDF-'], {type: 'application/pdf'})))";
  // With nobody waiting, each way to hand over a file must be reported once, leave the folder
  // empty and leave the tab at rest.
  for (const auto* script : {kFromBlob, kReaderCopy, kInWindow}) {
    unsaved = 0;
    inPage(tab->widget(), script);
    runUntil([&] { return unsaved == 1 && isClean() && !tab->isLoading(); });
  }
  EXPECT_EQ(call(), (Json{{"at", "/"}}));
}
