#include <adwaita.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>

#include "browser/scc_browser_window.h"
#include "browser/scc_web_tab.h"
#include "browser/scc_workflows.h"
#include "core/desktop_failure.h"
#include "desktop/web_route.h"
#include "platform/crypto.h"
#include "platform/files.h"
#include "platform/pdf.h"
#include "research/consolidation.h"
#include "research/facet_paths.h"
#include "support/loop.h"
#include "support/played_browser_window.h"
#include "support/played_key_store.h"
#include "support/played_tab.h"
#include "support/sandbox.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

/// The workflows on the played research site, in real tabs.
class ResearchSite : public testing::Test {
 protected:
  static void SetUpTestSuite() { adw_init(); }
  ResearchSite() {
    visitAfresh();
    saveLogin("ada.lovelace");
  }
  ~ResearchSite() override { state.tabs.closeAll(); }

  /// As somebody whom the site does not know yet.
  void visitAfresh() {
    state.tabs.closeAll();
    session = Ref<WebKitNetworkSession>::adopt(webkit_network_session_new_ephemeral());
    WebRoute{.proxy = sandbox.proxy, .certificates = sandbox.certificates}.applyTo(session.get());
    visit();
  }
  /// With the program's page script, behind which another can stand.
  void visit(std::string_view other = {}) {
    state.tabs.closeAll();
    const SCCTabHost host{.state = state, .mayBrowse = [] { return true; }, .openOutside = [](auto&) {}};
    const auto script = readFile(VELMOR_BUILD "/resources/Web/native-automation/scc-adapter.js", 1 << 18);
    configuration =
        std::make_shared<SCCTabConfiguration>(host, session, std::string(textOf(script)).append(other));
    openTab();
  }
  void openTab() {
    const auto tab = std::make_shared<SCCWebTab>(configuration);
    state.tabs.add(tab);
    tab->load(onSite("/"));
  }
  OfflineAccount activated() {
    await(accounts.activateAccount("ada"));
    return accounts.requireAccount();
  }
  void saveLogin(const std::string& username, bool closePreviousSession = false,
                 const std::string& password = "Research-Pass-1") {
    await(logins.save(SCCCredentials{username, password, closePreviousSession}, holder.account));
  }

  template <class Work>
  static std::string outcomeOf(Work work) {
    try {
      return await(spawn(std::move(work)));
    } catch (const Failure& failure) {
      return failure.text();
    }
  }
  std::string signIn() {
    return outcomeOf([this]() -> Task<std::string> {
      co_await site.signIn.prepareRun(holder);
      site.signIn.releaseRun("run");
      co_return "signed in";
    });
  }

  /// What a run finds in the judgements of a court.
  Json findings(const std::string& query, const std::string& court, std::vector<Json>* progress = nullptr) {
    const Json request{{"query", query}, {"autonomous", true}, {"topDocuments", 3}, {"maxResults", 60}};
    return await(spawn([this, request, court, progress]() -> Task<Json> {
      co_await site.signIn.prepareRun(holder);
      const auto overview = co_await site.search.searchOverview(request, holder);
      EXPECT_EQ(overview["noResults"], false);
      auto options = request;
      options["facetPaths"] = SCCRunPolicy::facetPaths({{"courts", {court}}},
                                                       (co_await site.search.readFacets(holder))["facets"]);
      const auto found =
          co_await site.search.extractResults(options, holder, [progress](Json snapshot) -> Task<> {
            if (progress) progress->push_back(std::move(snapshot));
            co_return;
          });
      site.signIn.releaseRun("run");
      co_return found;
    }));
  }
  /// What is found among the results of all courts. `meanwhile` happens once they are listed.
  Json findingsOfAll(const Json& request, const std::function<void()>& meanwhile = [] {}) {
    site.signIn.releaseRun("run");  // The one before, which can have failed.
    return await(spawn([&]() -> Task<Json> {
      co_await site.signIn.prepareRun(holder);
      co_await site.search.searchOverview(request, holder);
      meanwhile();
      co_return co_await site.search.extractResults(request, holder);
    }));
  }
  /// As a real site might be: see the sandbox's designs.
  void build(const char* design) const { sandbox.ask("POST", "/research", {{"design", design}}); }
  void expectUsualFindings(std::initializer_list<const char*> designs) {
    const auto usual = findings("rent arrears", "Delhi High Court");
    for (const auto* design : designs) {
      build(design);
      const auto found = findings("rent arrears", "Delhi High Court");
      EXPECT_EQ(found["resultConsolidation"], usual["resultConsolidation"]) << design;
    }
  }
  static Json storedSource(const Json& match) {
    const auto& metadata = match["metadata"];
    const auto key = metadata["identity"]["key"].get<std::string>();
    return {{"id", "source-" + sha256Hex(key)}, {"identity", metadata["identity"]},
            {"doi", metadata["doi"]},           {"citation", match["citation"]},
            {"title", match["title"]},          {"date", metadata["date"]}};
  }
  std::string verify(const Json& source, const std::vector<Json>& queries = {}) {
    return outcomeOf([&]() -> Task<std::string> {
      const auto judgment =
          co_await site.storedSources.openStoredSource(source, queries, Json::object(), holder.account, true);
      co_return judgment->citation;
    });
  }
  /// What the first page of the judgement says that is saved for a source.
  std::string saved(const Json& source, const std::vector<Json>& queries) {
    return outcomeOf([&]() -> Task<std::string> {
      const auto judgment =
          co_await site.storedSources.openStoredSource(source, queries, Json::object(), holder.account, true);
      co_return co_await pdfFirstPageText(judgment->original);
    });
  }

  std::string view(const Json& source, const std::vector<Json>& queries = {}) {
    const auto outcome = outcomeOf([&]() -> Task<std::string> {
      const auto judgment = co_await site.storedSources.openStoredSource(source, queries, Json::object(),
                                                                         holder.account, false);
      co_return judgment ? "fetched" : "shown";
    });
    if (outcome != "shown") return outcome;
    // Its page can still be on its way.
    runUntil([this] {
      const auto tab = state.tabs.active();
      return isAt(tab, "/Members/NoteView.aspx") && !tab->isLoading();
    });
    return outcome;
  }
  void expectNothingLeft() {
    runUntil([&] { return std::filesystem::is_empty(transit.path()); });
    EXPECT_EQ(state.tabs.all().size(), 1U);
    EXPECT_FALSE(state.isHeld() || state.awaitsPDF() || window.cancelDownload);
  }

  Sandbox sandbox;
  TemporaryFolder transit;
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts{keys};
  SCCCredentialStore logins{keys, accounts};
  SCCBrowserWindow screen{[] { return Row(); }};
  SCCBrowserState state{SCCTabs([this] {
    const auto tab = std::static_pointer_cast<SCCWebTab>(state.tabs.active());
    screen.showPage(tab ? tab->widget() : nullptr);
  })};
  SCCPages pages{state, accounts, Clock::system()};
  PlayedBrowserWindow window;
  SCCWorkflows site{{{state, pages, window, Clock::system()}, logins, transit.path()}};
  Ref<WebKitNetworkSession> session;
  SCCWebTab::Configuration configuration;
  SCCHolder holder{activated(), "run"};
};

constexpr auto kVerify =
    "Complete SCC verification or resolve the active session in this browser, then retry.";
constexpr auto kSignIn = "Sign in to SCC Online here, or save a login in Computer Use → Connections.";

}  // namespace

TEST_F(ResearchSite, SignsInAsFarAsTheSiteAllows) {
  saveLogin("ada.lovelace", false, "old");
  EXPECT_EQ(signIn(), kSignIn);
  // The page still shows that the old password was wrong.
  saveLogin("ada.lovelace");
  EXPECT_EQ(signIn(), "signed in");
  EXPECT_EQ(signIn(), "signed in");

  struct Case {
    const char* login;
    bool closesPreviousSession;
    const char* outcome;
  };
  for (const auto& [login, closes, outcome] : std::initializer_list<Case>{
           {"grace.hopper", true, kVerify},
           {"alan.turing", true, kVerify},
           {"mary.somerville", false, kVerify},
           {"mary.somerville", true, "signed in"},
       }) {
    visitAfresh();
    saveLogin(login, closes);
    EXPECT_EQ(signIn(), outcome) << login;
    EXPECT_FALSE(state.isHeld());
  }

  visitAfresh();
  sandbox.ask("POST", "/research", {{"remembered", "grace.hopper"}});
  EXPECT_EQ(signIn(), "SCC remembers another account. Log out in SCC before retrying the saved login.");
  await(logins.remove(holder.account));
  EXPECT_EQ(signIn(), kSignIn);
}

TEST_F(ResearchSite, KnowsWhoIsSignedInHoweverTheSiteSaysIt) {
  for (const auto& [design, outcome] : std::initializer_list<std::pair<const char*, std::string>>{
           {"captcha", kVerify},
           {"locked account", kSignIn},
           {"expiring session", "signed in"},
           {"exit", "signed in"},
           {"late account", "signed in"},
       }) {
    sandbox.ask("POST", "/research/sessions/end", Json::object());
    build(design);
    visitAfresh();
    saveLogin("ada.lovelace");  // Once refused, it would not be sent again.
    EXPECT_EQ(signIn(), outcome) << design;
    if (outcome == "signed in") EXPECT_EQ(signIn(), outcome) << design << ", seen again";
  }
}

TEST_F(ResearchSite, MayAskForTheNameFirstOnAPageOfItsOwn) {
  build("login page");
  for (const auto& [login, outcome] : std::initializer_list<std::pair<const char*, std::string>>{
           {"ada.lovelace", "signed in"}, {"grace.hopper", kVerify}}) {
    visitAfresh();
    saveLogin(login);
    EXPECT_EQ(signIn(), outcome) << login;
  }
}

TEST_F(ResearchSite, IsLeftAloneWhileItHasOnlyErrorPages) {
  EXPECT_EQ(signIn(), "signed in");
  sandbox.ask("POST", "/failures", {{"at", "GET " + onSite("/") + "*"}, {"status", 503}});
  state.tabs.active()->load(onSite("/Members/Search.aspx"));
  EXPECT_EQ(signIn(), SCCSiteAway().text());
  sandbox.ask("DELETE", "/failures");
  // The error page is still there.
  EXPECT_EQ(signIn(), "signed in");
}

TEST_F(ResearchSite, MayLoseALogin) {
  saveLogin("ada.lovelace", true);
  for (const Json& failure : {Json{{"drop", true}}, Json{{"status", 503}}}) {
    visitAfresh();
    Json rule = failure;
    rule["at"] = "POST " + onSite("/") + "*";
    sandbox.ask("POST", "/failures", rule);
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(signIn(), SCCSiteAway().text());
    EXPECT_LT(std::chrono::steady_clock::now() - begin, kPatience);
    sandbox.ask("DELETE", "/failures");
    EXPECT_EQ(signIn(), "signed in");
  }
}

TEST_F(ResearchSite, GivesTheSameFindingsIfItBeginsWithNone) {
  expectUsualFindings({"0 results at first", "0 results while loading"});
}

TEST_F(ResearchSite, GivesTheSameFindingsWhileItStillLists) {
  expectUsualFindings({"one by one", "reported clicks"});
}

TEST_F(ResearchSite, GivesTheSameFindingsBesideOtherLists) {
  expectUsualFindings(
      {"last years", "headings", "names", "latest above", "latest beside", "popular below", "next 10"});
  build("popular below");
  const auto overview = await(spawn([this]() -> Task<Json> {
    co_await site.signIn.prepareRun(holder);
    co_return co_await site.search.searchOverview({{"query", "zeppelin"}}, holder);
  }));
  EXPECT_EQ(overview["noResults"], true);
}

TEST_F(ResearchSite, GivesTheSameFindingsHoweverItIsBuilt) {
  expectUsualFindings({"table", "late text", "written pages"});
}

TEST_F(ResearchSite, GivesTheSameFindingsThoughNoResultHasALink) {
  const auto judgements = [this] {
    auto matches = findings("rent arrears", "Delhi High Court")["resultConsolidation"]["matches"];
    for (auto& match : matches) match.erase("link");
    return matches;
  };
  const auto usual = judgements();
  build("in place");
  EXPECT_EQ(judgements(), usual);
}

/// Only what the judgements say tells that nobody has searched for them.
TEST_F(ResearchSite, ReadsPastAListOfItsOwnChoice) {
  const auto found = [this](const char* query) {
    std::vector<std::string> ids;
    const auto record = findingsOfAll({{"query", query}, {"autonomous", true}});
    for (const auto& match : record["resultConsolidation"]["matches"])
      ids.push_back(match["metadata"]["doi"]);
    return ids;
  };
  const auto usual = found("rent arrears");
  EXPECT_FALSE(usual.empty());
  build("editor's picks");
  EXPECT_EQ(found("rent arrears"), usual);
  EXPECT_TRUE(found("zeppelin").empty());
  sandbox.ask("POST", "/failures", {{"at", "*/Members/Results.aspx*"}, {"status", 500}});
  EXPECT_THROW(found("rent arrears"), DesktopFailure) << "Nobody knows what there is.";
}

TEST_F(ResearchSite, LeavesNoJudgementOutBecauseItWasAwayForSeconds) {
  const Json request{{"query", "rent arrears"}, {"autonomous", true}};
  const auto usual = findingsOfAll(request)["resultConsolidation"];
  const auto fail = [this](Json rule) { return [this, rule] { sandbox.ask("POST", "/failures", rule); }; };
  const auto found =
      findingsOfAll(request, fail({{"at", "*/NoteView.aspx*"}, {"status", 503}, {"times", 2}}));
  EXPECT_EQ(found["resultConsolidation"], usual);
  // Whoever signs in next learns that it can't be reached.
  EXPECT_THROW(findingsOfAll(request, fail({{"at", "*"}, {"drop", true}})), DesktopFailure);
}

/// It lists them all the same, so a search that got none has not found out that there is nothing.
TEST_F(ResearchSite, FailsASearchOnlyIfItShowsNoJudgementAtAll) {
  build("daily limit");
  EXPECT_THROW(findings("rent arrears", "Delhi High Court"), DesktopFailure);
  site.signIn.releaseRun("run");
  build("subscription");
  const auto found = findings("rent arrears", "Delhi High Court");
  EXPECT_EQ(found["resultConsolidation"]["matches"].size() + found["warnings"].size(), 3U);
  build("usual");
  for (const auto* query : {"posting", "estovers"}) {
    const auto none = findingsOfAll({{"query", query}, {"autonomous", true}});
    EXPECT_EQ(none["resultConsolidation"]["matches"], Json::array()) << "No judgement has the word " << query;
  }
}

/// Its address also has the words that were searched for.
TEST_F(ResearchSite, NamesTheIdOfASingleResult) {
  const auto found = findingsOfAll({{"query", "2002 SCC Bom 9017"}, {"autonomous", true}});
  ASSERT_EQ(found["items"].size(), 1U);
  const auto id = found["items"][0]["doi"].get<std::string>();
  EXPECT_TRUE(std::ranges::all_of(id, &isdigit)) << id;
}

TEST_F(ResearchSite, IsAskedForAJudgementUntilItsTextHasCome) {
  const auto found = findings("rent arrears", "Delhi High Court");
  build("late text");
  state.tabs.active()->load(found["resultConsolidation"]["matches"][0]["link"]);
  const auto read = await(spawn([this]() -> Task<Json> {
    co_await site.signIn.prepareRun(holder);
    co_return co_await pages.send("SCC_READ_CITATION_RESULT", Json::object(), holder);
  }));
  EXPECT_EQ(read["found"], true);
}

TEST_F(ResearchSite, ServesARunWhetherItsWindowIsOpenOrNot) {
  std::vector<Json> progress;
  const auto found = findings("rent arrears", "Delhi High Court", &progress);
  EXPECT_EQ(found["source"], "scc");
  EXPECT_EQ(found["warnings"], Json::array());
  const auto& matches = found["resultConsolidation"]["matches"];
  EXPECT_EQ(matches.size(), 3U);
  for (const auto& match : matches) EXPECT_EQ(match["metadata"]["court"], "Delhi High Court");
  EXPECT_EQ(progress.front(), (Json{{"stage", "reading"}, {"totalSources", 0}}));

  const auto findsTheSame = [&] {
    auto again = findings("rent arrears", "Delhi High Court");
    again["capturedAt"] = found["capturedAt"];
    return again == found;
  };
  screen.bringToFront();
  EXPECT_TRUE(findsTheSame());
  // As after a search that was skipped.
  screen.hide();
  state.tabs.closeAll();
  openTab();
  EXPECT_TRUE(findsTheSame());
}

TEST_F(ResearchSite, ShowsSavedSourcesAgainAndVerifiesTheirJudgements) {
  const auto plain = readFile(VELMOR_SOURCE "/tests/support/plain_page_script.js", 1 << 16);
  for (const auto& [design, script] : std::initializer_list<std::pair<const char*, std::string_view>>{
           {"usual", ""}, {"usual", textOf(plain)}, {"table", ""}, {"in place", ""}}) {
    SCOPED_TRACE(std::string(design) + (script.empty() ? "" : ", plain page script"));
    build(design);
    visit(script);
    window.isInFront = false;
    const auto found = findings("rent arrears", "Delhi High Court");
    const auto source = storedSource(found["resultConsolidation"]["matches"][0]);
    const auto citation = source["citation"].get<std::string>();
    EXPECT_EQ(verify(source), citation);
    expectNothingLeft();

    const auto leaveResults = [&] {
      state.tabs.active()->load(onSite("/Members/Search.aspx"));
      EXPECT_EQ(signIn(), "signed in");
    };
    leaveResults();
    EXPECT_EQ(verify(source), citation);
    expectNothingLeft();

    leaveResults();
    sandbox.ask("POST", "/failures", {{"at", "*/Members/FindByCitation.aspx*"}, {"status", 500}});
    EXPECT_EQ(verify(source, {{{"query", "zeppelin"}}, {{"query", "rent arrears"}}}), citation);
    expectNothingLeft();
    sandbox.ask("DELETE", "/failures");

    // The page that is there knows nothing of it.
    sandbox.ask("POST", "/research/sessions/end", Json::object());
    EXPECT_FALSE(window.isInFront);
    EXPECT_EQ(view(source), "shown");
    EXPECT_TRUE(window.isInFront && isAt(state.tabs.active(), "/Members/NoteView.aspx"));
  }
}

/// Whoever misreads one of these reports cites a wrong case, a wrong paragraph or wrong words in court.
TEST_F(ResearchSite, FindsInHardReportsWhatIsTrueOrLeavesThemOutWithAWarning) {
  const Json request{{"query", "usufruct"}, {"autonomous", true}, {"topDocuments", 300}, {"maxResults", 300}};
  const auto found = await(spawn([&]() -> Task<Json> {
    co_await site.signIn.prepareRun(holder);
    co_await site.search.searchOverview(request, holder);
    co_return co_await site.search.extractResults(request, holder);
  }));
  const Json plan{{"relevance", {{"groups", {{{"terms", {"usufruct"}}}}}}}};
  std::map<std::string, Json> findings;
  std::set<std::string> sources;
  for (const auto& match : found["resultConsolidation"]["matches"]) {
    for (const auto& source : SCCRunPolicy::consolidate({{{"matches", {match}}}}, plan)) {
      sources.insert(source["id"]);
      std::map<std::string, std::string> paragraphs;
      for (const auto& each : source["paragraphs"]) {
        paragraphs[each["text"]] =
            each["kind"] == "headnote" ? "headnote" : optionalText(each, "paragraphNumber").value_or("");
      }
      findings[source["doi"]] = {{"title", source["title"]},
                                 {"citation", source["citation"]},
                                 {"court", source["court"]},
                                 {"date", source["date"]},
                                 {"paragraphs", paragraphs}};
    }
  }
  EXPECT_EQ(sources.size(), findings.size());

  const auto reports = sandbox.ask("GET", "/research/reports");
  EXPECT_GT(reports.size(), 50U);
  for (const auto& [id, report] : reports.items()) {
    const auto isNamed = [&](const std::string& warning) {
      return warning.find(report["truth"]["title"].get<std::string>()) != std::string::npos;
    };
    const bool isLeftOut = report["truth"]["paragraphs"].empty();
    EXPECT_EQ(std::ranges::any_of(found["warnings"], isNamed), isLeftOut) << report["form"];
    EXPECT_EQ(findings[id], isLeftOut ? Json() : report["truth"]) << report["form"];
  }
}

/// The site's lookup of their citation opens the first.
TEST_F(ResearchSite, TellsTwoCasesOnOnePageApart) {
  const std::string citation = "(2004) 47 SCC 305";
  const std::string key = "2004 47 scc 305";
  const std::vector<Json> queries{{{"query", "usufruct"}, {"maxResults", 300}}};
  const auto reports = sandbox.ask("GET", "/research/reports");
  std::size_t cases = 0;
  for (const auto& [id, report] : reports.items()) {
    const auto& truth = report["truth"];
    if (truth["citation"] != citation) continue;
    ++cases;
    for (const auto& known : {key, key + "|" + id}) {
      const Json identity{
          {"version", 1}, {"verified", true}, {"documentId", id}, {"citation", citation}, {"key", known}};
      const auto source =
          storedSource({{"citation", citation},
                        {"title", truth["title"]},
                        {"metadata", {{"doi", id}, {"date", truth["date"]}, {"identity", identity}}}});
      const auto title = truth["title"].get<std::string>();
      EXPECT_NE(saved(source, queries).find(title), std::string::npos) << title;
      EXPECT_EQ(view(source, queries), "shown");
      const auto open = await(state.tabs.active()->call({{"type", "SCC_READ_CITATION_RESULT"}}));
      EXPECT_EQ(open["partyName"], title);
    }
  }
  EXPECT_EQ(cases, 2U);
}

/// Once the number was cut off that tells two orders on one page apart.
TEST_F(ResearchSite, VerifiesWhatWasSavedUnderACutCitation) {
  const auto reports = sandbox.ask("GET", "/research/reports");
  const auto order = std::ranges::find_if(
      reports, [](const Json& each) { return each["truth"]["citation"] == "(1999) 49 SCC 301(2)"; });
  const std::string cut = "(1999) 49 SCC 301";
  const Json identity{{"version", 1},
                      {"verified", true},
                      {"documentId", order.key()},
                      {"citation", cut},
                      {"key", "1999 49 scc 301"}};
  const Json match{{"citation", cut},
                   {"title", (*order)["truth"]["title"]},
                   {"metadata", {{"doi", order.key()}, {"date", ""}, {"identity", identity}}}};
  findings("usufruct", "Supreme Court of India");
  EXPECT_EQ(verify(storedSource(match)), cut);
}

TEST_F(ResearchSite, KeepsNothingOfAPdfThatIsNotTheJudgement) {
  constexpr auto kNotMatched = "The SCC download could not be matched to this judgement. No file was added.";
  const auto found = findings("rent arrears", "Supreme Court of India");
  const auto source = storedSource(found["resultConsolidation"]["matches"][0]);
  for (const auto& [pdf, text] : std::initializer_list<std::pair<const char*, std::string>>{
           {"html", "SCC sent something else in place of the PDF. Please try again later."},
           {"reader copy", kNotMatched},
           {"another length", kNotMatched},
           {"none", "SCC did not finish the download. Your findings are still saved."},
       }) {
    sandbox.ask("POST", "/research", {{"pdf", pdf}});
    EXPECT_EQ(verify(source), text) << pdf;
    expectNothingLeft();
  }
}

TEST_F(ResearchSite, EndsADownloadThatIsTooLargeOrCancelled) {
  const auto found = findings("rent arrears", "Supreme Court of India");
  const auto source = storedSource(found["resultConsolidation"]["matches"][0]);
  sandbox.ask("POST", "/research", {{"pdf_by", "link"}});
  Json rule{{"at", "*/Members/Download.aspx*"},
            {"bytes", 134'217'729},
            {"headers", {{"Content-Type", "application/pdf"}, {"Content-Disposition", "attachment"}}}};
  for (const bool announced : {true, false}) {
    rule["announced"] = announced;
    sandbox.ask("POST", "/failures", rule);
    EXPECT_EQ(verify(source), "The PDF from SCC is too large to be saved.");
    expectNothingLeft();
    sandbox.ask("DELETE", "/failures");
  }

  sandbox.ask("POST", "/failures", {{"at", "*/Members/Download.aspx*"}, {"silence", true}});
  const auto cancelling = spawn([&]() -> Task<> {
    while (window.said.back() != "Downloading the complete TruePrint PDF…")
      co_await Clock::system().sleep(10ms);
    window.cancelDownload();
  });
  EXPECT_EQ(verify(source), "Download cancelled. Your finding is still available.");
  expectNothingLeft();
  sandbox.ask("DELETE", "/failures");
  EXPECT_EQ(verify(source), source["citation"].get<std::string>());
}
