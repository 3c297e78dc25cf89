#include <adwaita.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <fstream>

#include "core/json.h"
#include "desktop/web_features.h"
#include "desktop/web_view.h"
#include "places.h"
#include "support/in_page.h"
#include "support/page_site.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kWorld = "VelmorSCC";
const std::string kResults = "/Members/SearchResult.aspx";
const std::string kSite = VELMOR_SOURCE "/tests/web/site/";

std::string researchScript() {
  return std::string(
      textOf(readFile(VELMOR_BUILD "/resources/Web/native-automation/scc-adapter.js", 262'144)));
}

/// A page of a site that is laid out as the research site might be, with the script beside it.
class ResearchScript : public testing::Test {
 protected:
  ResearchScript() {
    adw_init();
    const auto manager = Ref<WebKitUserContentManager>::adopt(webkit_user_content_manager_new());
    const Owned<WebKitUserScript, webkit_user_script_unref> script(webkit_user_script_new_for_world(
        researchScript().c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
        WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_END, kWorld, nullptr, nullptr));
    webkit_user_content_manager_add_script(manager.get(), script.get());
    const auto session = Ref<WebKitNetworkSession>::adopt(webkit_network_session_new_ephemeral());
    view_ = makeWebView("user-content-manager", manager.get(), "network-session", session.get());
    // As in the research browser, whose pages go on working while their window is closed.
    switchOff(webkit_web_view_get_settings(view_.get()), {"HiddenPageDOMTimerThrottling"});
    connect<GtkWidget*(WebKitWebView*, WebKitNavigationAction*)>(
        view_.get(), "create", [this](auto*, auto* action) -> GtkWidget* {
          windows.emplace_back(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)));
          return nullptr;
        });
  }

  void open(const std::string& path) {
    webkit_web_view_load_uri(view_.get(), (site.url + path).c_str());
    awaitPage(path);
  }
  void awaitPage(const std::string& path) {
    runUntil([&] {
      const char* uri = webkit_web_view_get_uri(view_.get());
      return uri && std::string(uri).starts_with(site.url + path) && !webkit_web_view_is_loading(view_.get());
    });
  }
  std::string inSite(const std::string& script) { return inPage(GTK_WIDGET(view_.get()), script); }
  std::string inScript(const std::string& script) { return inPage(GTK_WIDGET(view_.get()), script, kWorld); }
  /// Has the script's clock run faster, where it waits for what doesn't come.
  void hasten(int times) {
    inScript("const now = performance.now.bind(performance); performance.now = () => now() * " +
             std::to_string(times));
  }

  /// What the script answers; a failure as {"failure": text}.
  Json ask(const char* type, Json message = Json::object()) {
    message["type"] = type;
    return parseJson(inScript("return JSON.stringify(await window.__velmorSCC(" + message.dump() +
                              ").catch(({ message }) => ({ failure: message })))"));
  }
  /// What the script reads on a judgement's page.
  Json readPage(const std::string& page) {
    std::ofstream(folder_.path() / "page") << page;
    site.pages["/Members/NoteView.aspx"] = folder_.path() / "page";
    open("/Members/NoteView.aspx");
    return ask("SCC_READ_CITATION_RESULT");
  }
  /// Asks for what leaves the page, and at once for the state: soon nobody is there to answer.
  std::string leave(const char* type, Json message = Json::object()) {
    message["type"] = type;
    return inScript("const answer = await window.__velmorSCC(" + message.dump() + ");" +
                    "const { state } = await window.__velmorSCC({ type: 'SCC_GET_AUTH_STATE' });" +
                    "return JSON.stringify(answer) + state");
  }
  std::string state() { return ask("SCC_GET_AUTH_STATE")["state"]; }
  std::vector<std::string> listed() {
    std::vector<std::string> ids;
    const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}, {"topDocuments", 0}});
    for (const auto& item : answer["items"]) ids.push_back(item["doi"]);
    return ids;
  }

  PageSite site{{{"/", kSite + "sign_in.html"},
                 {"/Members/Home.aspx", kSite + "sign_in.html"},
                 {"/Members/Search.aspx", kSite + "search.html"},
                 {kResults, kSite + "results.html"},
                 {"/Members/FindByCitation.aspx", kSite + "citation.html"},
                 {"/Members/NoteView.aspx", kSite + "judgement.html"},
                 {"/Members/Print.aspx", kSite + "print.html"}}};
  std::vector<std::string> windows;

 private:
  TemporaryFolder folder_;
  Ref<WebKitWebView> view_;
};

const Json kLogin = {{"credentials", {{"username", "asha@firm.test"}, {"password", "p&\"s"}}}};
const Json kDelhi = {{"facetPaths", Json::array({Json::array({"Courts", "Delhi High Court"})})}};
/// The second judgement, spelled as a record of last year may spell it.
const Json kSecond = {{"doi", "VD-1002"},
                      {"documentId", "VD-1002"},
                      {"expectedCitation", "(2019)  4 Supreme Court Cases 502"},
                      {"expectedDate", "3.3.2019"},
                      {"includeJudgment", true}};

}  // namespace

TEST_F(ResearchScript, TellsWhoIsSignedIn) {
  const std::vector<std::pair<std::string, std::string>> cases = {{"inside", "authenticated"},
                                                                  {"download", "authenticated"},
                                                                  {"door", "anonymous"},
                                                                  {"form", "login_required"},
                                                                  {"folded", "login_required"},
                                                                  {"remembered", "login_required"},
                                                                  {"rejected", "invalid_login"},
                                                                  {"otp", "needs_otp"},
                                                                  {"factor", "needs_2fa"},
                                                                  {"push", "needs_2fa"},
                                                                  {"conflict", "session_conflict"},
                                                                  {"seats", "needs_2fa"},
                                                                  {"licences", "needs_2fa"},
                                                                  {"several", "needs_2fa"},
                                                                  {"bought", "needs_2fa"},
                                                                  {"renewal", "authenticated"},
                                                                  {"colleague", "login_required"},
                                                                  {"nothing", "unknown"}};
  for (const auto& [page, expected] : cases) {
    open("/?show=" + page);
    EXPECT_EQ(state(), expected) << page;
  }
  open("/Members/Home.aspx?show=cookies");
  EXPECT_EQ(state(), "login_required") << "What it says of a session is no question.";
}

TEST_F(ResearchScript, TakesNoResultForAQuestionOfTheSite) {
  open(kResults);
  EXPECT_EQ(listed().size(), 3U);
  inSite(
      "document.querySelector('li').innerHTML = '<h3><a href=NoteView.aspx?ref=VD-7>Yes Bank v. "
      "State</a></h3>"
      "(2019) 4 SCC 7, 3 March 2019 <p>…as held in the previous session of the court…'");
  EXPECT_EQ(state(), "authenticated");

  open("/Members/NoteView.aspx?n=1&page=501&kind=Judgment");
  inSite(
      "document.querySelector('header').remove(); document.querySelector('main').append("
      "Object.assign(document.createElement('p'), {textContent: '4. The account was blocked by the "
      "bank.'}))");
  EXPECT_EQ(state(), "authenticated");
}

TEST_F(ResearchScript, SignsInAndAnswersBeforeThePageHasGone) {
  for (const auto* page : {"form", "folded", "colleague"}) {
    open(std::string("/Members/Home.aspx?show=") + page);
    EXPECT_EQ(leave("SCC_LOGIN", kLogin), "{}unknown");
    awaitPage("/Members/Search.aspx");
    EXPECT_EQ(site.asked.back(), "/Members/Search.aspx?user=asha%40firm.test&password=p%26%22s&stay=on");
    EXPECT_EQ(state(), "authenticated");
  }
  open("/Members/Home.aspx?show=conflict");
  EXPECT_EQ(leave("SCC_CLOSE_PREVIOUS_SESSION"), "{}unknown");
  awaitPage("/Members/Search.aspx?ended");
}

TEST_F(ResearchScript, SaysWhyItCannotSignIn) {
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"remembered", "SCC remembers another account. Log out in SCC before retrying the saved login."},
      {"buttonless", "SCC login button was not found."},
      {"inside", "SCC password login form was not visible."},
      // Its form would send the password to another site.
      {"elsewhere", "SCC password login form was not visible."}};
  for (const auto& [page, expected] : cases) {
    open("/?show=" + page);
    EXPECT_EQ(ask("SCC_LOGIN", kLogin)["failure"], expected) << page;
    EXPECT_EQ(inSite("return document.querySelector('[type=password]')?.value ?? ''"), "") << page;
  }
}

TEST_F(ResearchScript, SearchesWithEveryOptionAndTellsWhichIsNotOffered) {
  const Json request = {{"query", "breach & \"contract\""},
                        {"searchMode", "phrase"},
                        {"includeSynonyms", false},
                        {"yearFrom", 2019},
                        {"yearTo", 2020}};
  open("/Members/Search.aspx");
  EXPECT_EQ(ask("SCC_RUN_KEYWORD_SEARCH", {{"request", request}}), Json::object());
  awaitPage(kResults);
  EXPECT_NE(
      std::ranges::find(site.asked, kResults + "?words=breach+%26+%22contract%22&mode=phrase&from=b&to=2020"),
      site.asked.end());

  open("/Members/Search.aspx");
  Json old = {{"query", "breach"}, {"yearFrom", 1850}};
  EXPECT_EQ(ask("SCC_RUN_KEYWORD_SEARCH", {{"request", old}})["warnings"],
            Json::array({"SCC does not offer the year 1850."}));
  awaitPage(kResults);
  open("/Members/Search.aspx");
  old["autonomous"] = true;
  EXPECT_EQ(ask("SCC_RUN_KEYWORD_SEARCH", {{"request", old}}), Json::object())
      << "The days of the judgements tell.";
  awaitPage(kResults);
  open("/Members/Search.aspx");
  inSite("document.querySelector('select').parentElement.innerHTML = 'Year <input name=year size=4>'");
  const Json years = {{"query", "breach"}, {"yearFrom", 2018}, {"yearTo", 2019}, {"autonomous", true}};
  EXPECT_EQ(ask("SCC_RUN_KEYWORD_SEARCH", {{"request", years}}), Json::object());
  awaitPage(kResults);
  EXPECT_TRUE(site.asked.back().ends_with("&year=")) << site.asked.back();
  open("/Members/Search.aspx");
  inSite("document.querySelector('[value=boolean]').parentElement.remove()");
  const Json simple = {{"query", "breach AND contract"}, {"searchMode", "boolean"}};
  EXPECT_EQ(ask("SCC_RUN_KEYWORD_SEARCH", {{"request", simple}}), Json::object());
  awaitPage(kResults + "?words=breach+contract&mode=all");
  open("/Members/Search.aspx");
  inSite(
      "document.body.innerHTML = `<p>New | Citation | Exit</p><form action=SearchResult.aspx>"
      "<input name=t size=45> <select><option>all words<option>phrase</select> <input type=submit "
      "value=Go><br>"
      "<input name=y size=4> - <input name=z size=4> (years)`");
  ask("SCC_RUN_KEYWORD_SEARCH", {{"request", simple}});
  awaitPage(kResults + "?t=breach+");
  open("/Members/FindByCitation.aspx");
  EXPECT_EQ(ask("SCC_RUN_KEYWORD_SEARCH", {{"request", old}})["failure"],
            "SCC keyword search page is not loaded.");
}

TEST_F(ResearchScript, FindsTheFieldsOfOtherForms) {
  const std::string modes =
      "<input type=radio name=m value=1 checked>All words <input type=radio name=m value=2>Phrase ";
  for (const auto& [fields, asked] : std::initializer_list<std::pair<std::string, std::string>>{
           {"<p>" + modes + "Party <input name=p></p><p>Words <input name=t></p>",
            "m=1&p=&t=breach&from=&to="},
           {"Words <input name=t> " + modes + "<input name=all placeholder='All of these words'> ",
            "t=breach&m=1&all=&from=&to="},
           {"Words <input name=t> <input type=checkbox name=all>Select all <input type=checkbox "
            "name=sc>Supreme Court",
            "t=breach&all=on&from=&to="},
           {"Client ID <input name=id> <input name=t>", "id=&t=breach&from=&to="},
           {"<input name=t placeholder='client privilege'>", "t=breach&from=&to="},
           {"Words <input name=t> <input type=checkbox name=a checked>E-mail me new judgments on this search "
            "<input type=checkbox name=d checked>Use this as my default <input type=checkbox name=h "
            "checked>Headnotes, too",
            "t=breach&h=on&from=&to="}}) {
    open("/Members/Search.aspx");
    inSite("document.body.innerHTML = " + Json("<form action=SearchResult.aspx>" + fields +
                                               "<p>Yr. from / to: <input name=from size=4> - <input name=to "
                                               "size=4></p><input type=submit value=Search>")
                                              .dump());
    ask("SCC_RUN_KEYWORD_SEARCH", {{"request", {{"query", "breach"}, {"searchMode", "allWords"}}}});
    awaitPage(kResults);
    EXPECT_EQ(site.asked.back(), kResults + "?" + asked) << fields;
  }
  open("/Members/Search.aspx");
  inSite(
      "document.body.innerHTML = '<form action=SearchResult.aspx>Words <input name=t><p>Yr. fr. / to <input "
      "name=from "
      "size=4> - <input name=to size=4></p><input type=submit value=Search>'");
  ask("SCC_RUN_KEYWORD_SEARCH", {{"request", {{"query", "breach"}, {"yearFrom", 2018}, {"yearTo", 2019}}}});
  awaitPage(kResults + "?t=breach&from=2018&to=2019");

  // Neither can be empty, and they still have the years of an earlier search.
  open("/Members/Search.aspx");
  inSite(
      "document.body.innerHTML = '<form action=SearchResult.aspx>Words <input name=t><p>Year from <select "
      "name=from>"
      "<option>1950<option>1999<option selected>2018<option>2019<option>2020<option>2021</select> to "
      "<input type=range name=to min=1950 max=2021 value=2019></p><input type=submit value=Search>'");
  ask("SCC_RUN_KEYWORD_SEARCH", {{"request", {{"query", "breach"}}}});
  awaitPage(kResults + "?t=breach");
  EXPECT_EQ(site.asked.back(), kResults + "?t=breach&from=1950&to=2021");
}

TEST_F(ResearchScript, FiltersSortsAndLoadsResultsThatArriveLate) {
  open(kResults + "?count=120&late=400");
  EXPECT_EQ(ask("SCC_READ_SEARCH_OVERVIEW")["noResults"], false);
  const auto facets = ask("SCC_READ_FACETS")["facets"];
  ASSERT_EQ(facets.size(), 3U);
  EXPECT_EQ(facets[1], (Json{{"path", {"Courts", "High Court of Delhi"}}, {"countText", "60"}}));
  EXPECT_EQ(facets[2]["path"], (Json{"Foreign courts", "Supreme Court of India"}));

  const Json foreign = {{"facetPaths", Json::array({facets[2]["path"]})}};
  EXPECT_EQ(ask("SCC_APPLY_FACETS", foreign), Json::object());
  EXPECT_EQ(ask("SCC_APPLY_FACETS", kDelhi), Json::object()) << "In place of the other.";
  EXPECT_EQ(inSite("return String(document.querySelectorAll('#filters :checked').length)"), "1");
  EXPECT_EQ(ask("SCC_APPLY_SORT", {{"sortOrder", "chronologicalLatest"}}), Json::object());
  EXPECT_EQ(listed().front(), "VD-1027");
  EXPECT_EQ(ask("SCC_LOAD_MORE_RESULTS", {{"maxResults", 500}}), Json::object());
  EXPECT_EQ(listed().size(), 60U);
  EXPECT_EQ(ask("SCC_SEARCH_WITHIN_RESULTS", {{"terms", {"Applicant", "11"}}}), Json::object());
  EXPECT_EQ(listed(),
            (std::vector<std::string>{"VD-1111", "VD-1011", "VD-1119", "VD-1117", "VD-1115", "VD-1113"}));

  EXPECT_EQ(ask("SCC_APPLY_SORT", {{"sortOrder", "coramLargest"}})["warnings"].size(), 1U);
  EXPECT_EQ(ask("SCC_APPLY_FACETS",
                {{"facetPaths", Json::array({Json::array({"Courts", "Court of Appeal"})})}})["warnings"]
                .size(),
            1U);
}

TEST_F(ResearchScript, KeepsToACourtAlsoIfTheListDoesNot) {
  const std::string list =
      "<select><option value=''>All courts (4)<option value='High Court of Delhi'>Delhi High Court (2)"
      "<option>Supreme Court (2)</select>";
  // Folded away, with a button of its own
  const std::string menu =
      "<div hidden onchange='event.stopPropagation()'><input type=checkbox value='High Court of Delhi'> "
      "Delhi High Court (2)<br><input type=checkbox> Supreme Court (2)<br><button onclick=";
  const std::string forgets = "'this.parentNode.firstChild.checked = false; list()'>Apply</button></div>";
  for (const auto& [filters, isFollowed] :
       std::initializer_list<std::pair<std::string, bool>>{{list, true},
                                                           {menu + "list()>Apply</button></div>", true},
                                                           {menu + forgets, false},
                                                           {"", false}}) {
    open(kResults + "?count=4&unfiltered");
    inSite("part('#filters').innerHTML = " + Json(filters).dump());
    Json delhi = {{"facetPaths", Json::array({Json::array({"High Court of Delhi"})})}};
    EXPECT_EQ(ask("SCC_APPLY_FACETS", delhi), Json::object()) << filters;
    EXPECT_EQ(listed().size(), isFollowed ? 2U : 4U) << filters;
    delhi["topDocuments"] = 0;
    EXPECT_EQ(ask("SCC_EXTRACT_RESULTS", delhi)["items"].size(), 2U) << filters;
  }
}

TEST_F(ResearchScript, TellsOfACourtThatTheSiteHasKept) {
  open(kResults + "?count=4");
  ask("SCC_READ_FACETS");
  inSite("document.querySelector('#filters input').click()");
  Json run = {{"query", "breach"}, {"topDocuments", 0}, {"autonomous", true}};
  EXPECT_EQ(ask("SCC_EXTRACT_RESULTS", run)["warnings"],
            Json::array({"SCC kept the filter Supreme Court of India from an earlier search: others may be "
                         "missing."}));
  run["facetPaths"] = Json::array({Json::array({"Courts", "Supreme Court of India"})});
  EXPECT_FALSE(ask("SCC_EXTRACT_RESULTS", run).contains("warnings"));
}

TEST_F(ResearchScript, TellsOfYearsThatTheSiteHasKept) {
  for (const auto& [filters, kept] : std::initializer_list<std::pair<std::string, std::string>>{
           {"<p><label><input type=checkbox> 2018</label> (2)<p><label><input type=checkbox checked> "
            "2019</label> (4)",
            "2019"},
           {"Year from <input size=4 value=2018> to <input size=4 value=2019>", "2018–2019"},
           {"Year from <input size=4 value=1950> to <input size=4 value=2999>", ""},
           {"Year from <input size=4> to <input size=4>", ""}}) {
    open(kResults + "?count=4&unfiltered");
    inSite("document.querySelector('#filters').innerHTML = " + Json(filters).dump());
    Json run = {{"query", "breach"}, {"topDocuments", 0}, {"autonomous", true}};
    const auto warning = "SCC kept the filter " + kept + " from an earlier search: others may be missing.";
    EXPECT_EQ(ask("SCC_EXTRACT_RESULTS", run).value("warnings", Json::array()),
              kept.empty() ? Json::array() : Json::array({warning}))
        << filters;
    run.update({{"yearFrom", 2018}, {"yearTo", 2019}});
    // The program itself enters years into fields.
    EXPECT_EQ(ask("SCC_EXTRACT_RESULTS", run).contains("warnings"), kept == "2019") << filters;
  }
}

TEST_F(ResearchScript, TakesOffOnlyTheFiltersThatItHasPutOn) {
  const std::string court = "<p><label><input name=c type=", delhi = "> High Court of Delhi</label> (2)";
  for (const auto& filters : {court + "checkbox value='High Court of Delhi'" + delhi,
                              court + "radio value='' checked> All courts</label> (4)" + court +
                                  "radio value='Supreme Court of India'> Supreme Court</label> (2)" + court +
                                  "radio value='High Court of Delhi'" + delhi}) {
    // The site has the filter on again with each page.
    const auto openWith = [&](bool isOn) {
      open(kResults + "?count=4&unfiltered");
      inSite("document.querySelector('#filters').innerHTML = " + Json(filters).dump() + "; if (" +
             Json(isOn).dump() +
             ") { document.querySelector('[value^=High]').checked = true; await list(); }");
    };
    const Json put = {{"facetPaths", Json::array({Json::array({"High Court of Delhi"})})},
                      {"applied", Json::array()}};
    openWith(true);
    EXPECT_EQ(ask("SCC_APPLY_FACETS", put)["applied"], Json::array()) << "It is the person's. " << filters;
    openWith(false);
    const auto applied = ask("SCC_APPLY_FACETS", put)["applied"];
    EXPECT_EQ(applied, put["facetPaths"]) << filters;
    openWith(true);
    EXPECT_EQ(listed().size(), 2U) << filters;
    EXPECT_EQ(ask("SCC_APPLY_FACETS", {{"facetPaths", Json::array()}, {"applied", applied}}),
              (Json{{"applied", Json::array()}}));
    EXPECT_EQ(listed().size(), 4U) << filters;
  }
}

TEST_F(ResearchScript, GoesOnWhereAFilterLoadsThePageAnew) {
  open(kResults + "?count=4&unfiltered");
  inSite(
      "document.querySelector('#filters').innerHTML = '<a href=\"?count=1\">Delhi High Court</a> (1)"
      "<br><a href=\"?count=0\">Supreme Court</a> (3)<br><a href=\"?count=0\">Privy Council</a> (0)'");
  const Json paths = Json::array({Json::array({"Delhi High Court"})});
  EXPECT_EQ(ask("SCC_APPLY_FACETS", {{"facetPaths", paths}, {"pressed", Json::array()}}),
            (Json{{"pressed", paths}}));
  awaitPage(kResults + "?count=1");
  EXPECT_EQ(ask("SCC_APPLY_FACETS", {{"facetPaths", paths}, {"pressed", paths}}), Json::object());

  // A branch and its only leaf are one court.
  open(kResults + "?count=4&unfiltered");
  inSite(
      "document.querySelector('#filters').innerHTML = '<a href=\"?count=1\">Delhi High Court</a> (1)"
      "<br><a href=\"?count=1\">High Court of Delhi</a> (1)<br><a href=\"?count=0\">Privy Council</a> "
      "(0)'");
  const Json both = Json::array({Json::array({"Delhi High Court"}), Json::array({"High Court of Delhi"})});
  const Json one = Json::array({both[0]});
  EXPECT_EQ(ask("SCC_APPLY_FACETS", {{"facetPaths", both}, {"pressed", Json::array()}}),
            (Json{{"pressed", one}}));
  awaitPage(kResults + "?count=1");
  EXPECT_EQ(ask("SCC_APPLY_FACETS", {{"facetPaths", both}, {"pressed", one}}), Json::object());

  // "More" that brings no more is not pressed for ever.
  open(kResults + "?count=120");
  const auto count = listed().size();
  EXPECT_EQ(ask("SCC_LOAD_MORE_RESULTS", {{"pressed", {count}}})["warnings"].size(), 1U);
  EXPECT_EQ(listed().size(), count);
}

TEST_F(ResearchScript, PressesNothingBesideAFilter) {
  for (const std::string other : {"<p>From <input size=4> <button>Apply</button>",
                                  "<b>Saved searches</b><br><a href='#saved'>Delhi High Court</a> (9)"}) {
    open(kResults + "?count=4&unfiltered");
    inSite(
        "window.pressed = []; const filters = document.querySelector('#filters'); filters.onclick = (event) "
        "=> { "
        "event.preventDefault(); pressed.push(event.target.hash); }; filters.innerHTML = "
        "`<form><b>Court</b><br>"
        "<a href='#delhi'>Delhi High Court</a> (1)<br><a href='#supreme'>Supreme Court</a> (3)<br>"
        "<a href='#privy'>Privy Council</a> (0)<br>" +
        other + "</form>`");
    hasten(10);
    ask("SCC_APPLY_FACETS", {{"facetPaths", Json::array({Json::array({"Delhi High Court"})})}});
    EXPECT_EQ(inSite("return pressed.join(' ')"), "#delhi") << other;
  }
}

TEST_F(ResearchScript, AnswersAtOnceWhenThereAreNoResults) {
  open(kResults + "?count=0");
  EXPECT_EQ(ask("SCC_READ_SEARCH_OVERVIEW")["noResults"], true);
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(ask("SCC_WAIT_FOR_FACET_TREE"), Json::object());
  EXPECT_EQ(ask("SCC_APPLY_FACETS", kDelhi), Json::object());
  EXPECT_EQ(ask("SCC_APPLY_SORT", {{"sortOrder", "headingAsc"}}), Json::object());
  EXPECT_EQ(ask("SCC_SEARCH_WITHIN_RESULTS", {{"terms", {"damages"}}}), Json::object());
  EXPECT_EQ(ask("SCC_LOAD_MORE_RESULTS", {{"maxResults", 100}}), Json::object());
  EXPECT_TRUE(listed().empty());
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(8));
}

TEST_F(ResearchScript, WaitsForNoListWhenTheSiteCannotReadTheSearch) {
  const auto openWith = [this](const std::string& alert, const std::string& late) {
    open(kResults + "?late=" + late);
    inSite("document.querySelector('#list').insertAdjacentHTML('afterbegin', '<p role=alert>" + alert + "')");
  };
  openWith("Your active session will expire in 5 minutes.", "3000");
  EXPECT_EQ(listed().size(), 3U);
  for (const auto* alert : {"This search cannot be read. Please check AND, OR, NOT, NEAR and the brackets.",
                            "Sorry, we could not understand your search.", "Syntax error: missing bracket"}) {
    openWith(alert, "60000");
    EXPECT_EQ(ask("SCC_WAIT_FOR_FACET_TREE")["failure"], "SCC can't read this search. See the page below.")
        << alert;
  }
}

TEST_F(ResearchScript, GoesOnWithoutFiltersThatNeverCome) {
  open(kResults + "?unfiltered");
  EXPECT_EQ(ask("SCC_WAIT_FOR_FACET_TREE"), Json::object());
  EXPECT_EQ(listed().size(), 3U);
}

TEST_F(ResearchScript, ReadsDocumentsWithoutLeavingTheResults) {
  open(kResults + "?twice=3");
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}, {"topDocuments", 5}});
  EXPECT_EQ(answer["identity_version"], 1);
  EXPECT_EQ(answer["items"], Json::parse(R"([{"doi": "VD-1001"}, {"doi": "VD-1002"}, {"doi": "VD-1003"}])"));
  const auto& matches = answer["resultConsolidation"]["matches"];
  ASSERT_EQ(matches.size(), 2U) << "The third is the first judgement again.";
  EXPECT_EQ(matches[1]["title"], "Applicant 2 v. State <img src=x onerror=top.hurt=1> of Example");
  EXPECT_EQ(matches[1]["type"], "Judgment");
  EXPECT_EQ(matches[1]["headnotes"]["blocks"].size(), 1U);
  EXPECT_EQ(matches[1]["metadata"]["court"], "Supreme Court of India");
  EXPECT_EQ(matches[1]["metadata"]["identity"], Json::parse(R"({"version": 1, "verified": true,
    "documentId": "VD-1002", "citation": "(2019) 4 SCC 502", "key": "2019 4 scc 502", "date": "3 March 2019"})"));
  EXPECT_EQ(matches[1]["matchingParagraphs"], Json::parse(R"([
    {"text": "Contract — Breach — Damages follow from what the parties could foresee.", "kind": "headnote",
     "number": "", "ordinal": 1, "matchSource": "text", "missing": false},
    {"text": "The breach of a contract gives a right to damages.", "kind": "excerpt", "number": "2", "ordinal": 2,
     "matchSource": "sccHighlight", "missing": false},
    {"text": "The breach of a contract gives a right to damages that the parties could foresee.",
     "kind": "judgment", "number": "2", "ordinal": 4, "matchSource": "text", "missing": false}])"));
  EXPECT_EQ(inSite("return typeof window.hurt"), "undefined");
}

TEST_F(ResearchScript, ReadsJudgementsThatOnlyAScriptOfThePageShows) {
  site.pages[kResults] = kSite + "results_by_script.html";
  for (const auto* place : {"beside", "row", "frame", "pages", "instead", "anew", "tab", "names", "linked"}) {
    open(kResults + "?place=" + place);
    const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "stolen"}});
    std::vector<std::string> quoted;
    for (const auto& match : answer["resultConsolidation"]["matches"]) {
      for (const auto& paragraph : match["matchingParagraphs"]) quoted.push_back(paragraph["text"]);
    }
    EXPECT_EQ(quoted, (std::vector<std::string>{"The goods had been stolen by 1 of the tenants.",
                                                "The goods had been stolen by 2 of the tenants."}))
        << place << answer;
  }
}

TEST_F(ResearchScript, AsksOnceForEachJudgementThatMayStandInNoFrame) {
  site.pages[kResults] = kSite + "results_by_script.html";
  site.mayStandInFrames = false;
  open(kResults + "?place=anew");
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "stolen"}});
  EXPECT_EQ(answer["resultConsolidation"]["matches"].size(), 2U) << answer;
  // The first one has told it.
  EXPECT_EQ(std::ranges::count(site.asked, kResults + "?place=anew&n=1"), 2);
  EXPECT_EQ(std::ranges::count(site.asked, kResults + "?place=anew&n=2"), 1);
}

TEST_F(ResearchScript, ShowsAJudgementThatLoadsThePageAnewOnceItHasAnswered) {
  site.pages[kResults] = kSite + "results_by_script.html";
  open(kResults + "?place=anew");
  const auto answer =
      ask("SCC_OPEN_STORED_SOURCE", {{"documentId", "2019 4 scc 1"}, {"expectedCitation", "(2019) 4 SCC 1"}});
  EXPECT_EQ(answer["identity"]["verified"], true) << answer;
  awaitPage(kResults + "?place=anew&n=1");
}

TEST_F(ResearchScript, SavesAJudgementThatAFormBringsFromAWindowOfItsOwn) {
  site.pages[kResults] = site.pages["/Members/NoteView.aspx"] = kSite + "results_by_script.html";
  open(kResults + "?place=own");
  const Json first = {
      {"documentId", "2019 4 scc 1"}, {"expectedCitation", "(2019) 4 SCC 1"}, {"includeJudgment", true}};
  EXPECT_EQ(ask("SCC_OPEN_STORED_SOURCE", first)["identity"]["verified"], true);
  EXPECT_EQ(ask("SCC_TRIGGER_PDF", first)["openingViewer"], true);
  runUntil([this] { return !windows.empty(); });
  EXPECT_EQ(windows, std::vector{site.url + "/Members/NoteView.aspx?place=own&n=1"});
}

/// What a site shows only once a result is pressed: what may be pressed there, and what is read.
TEST_F(ResearchScript, PressesOnlyWhatOpensACaseAndReadsAllOfIt) {
  site.pages[kResults] = kSite + "results_pressed.html";
  struct Case {
    const char *page, *pressed;
    std::vector<const char*> read;
    int speed = 1;  // How much faster the script's time passes.
  };
  const std::vector both = {"1", "2"};
  for (const auto& [page, pressed, read, speed] :
       std::initializer_list<Case>{{"removes", "1 2", both},
                                   {"sells", "2", {"2"}},
                                   {"mails", "1 View 2 View", both},
                                   {"slow", "1 2", both, 5},
                                   {"late", "1 2", {"2"}, 5},
                                   {"empty", "1 2", {"2"}, 5},
                                   {"read", "1 2", both},
                                   {"long", "1 2", both},
                                   {"scrolled", "1 2", both},
                                   {"redrawn", "1 2", both},
                                   {"replaced", "1 2", both},
                                   {"folded", "1 more 2 more", both},
                                   {"offers", "1 2", {"2"}},
                                   {"marks", "1 2", both},
                                   {"files", "1 2", both},
                                   {"paged", "1 2", both},
                                   {"opened", "2", both}}) {
    open(kResults + "?site=" + page);
    hasten(speed);
    auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "stolen"}});
    std::vector<std::string> quoted, expected;
    for (const auto& match : answer["resultConsolidation"]["matches"]) {
      for (const auto& paragraph : match["matchingParagraphs"]) {
        quoted.push_back(match["citation"].get<std::string>() + ": " + paragraph["text"].get<std::string>());
      }
    }
    for (const std::string number : read) {
      expected.push_back("(2019) 4 SCC " + number + ": The goods had been stolen by " + number +
                         " of the tenants.");
    }
    EXPECT_EQ(quoted, expected) << page << answer;
    EXPECT_EQ(inSite("return pressed.join(' ')"), pressed) << page;
  }
}

TEST_F(ResearchScript, KnowsWhatOpensACaseByItsWords) {
  site.pages[kResults] = kSite + "results_pressed.html";
  for (const auto& [controls, isPressed] : std::initializer_list<std::pair<std::string, bool>>{
           {"<a href='#'>1. Asha v. State</a>", true},
           {"<a href='#'>Save Trees Society v. State</a>", true},
           {"<a href='#' title='Click here to view the judgment'>Asha v. State</a>", true},
           {"<a href='#' title='Theft by tenants of a shop'>Asha v. State (12 pages)</a>", true},
           {"<b>Asha v. St…</b> <button aria-label='Remove Asha v. State'>×</button>", false},
           {"<b>Asha v. State</b> <button aria-label='Asha v. State'>☆</button>", false},
           {"<b>Asha v. State</b> <button>Full text</button>", true},
           {"<b>Asha v. State</b> <button>Order</button>", false},
           {"<b>Asha v. State</b> <button title='Open Asha v. State'>👁</button>", true},
           {"<b>Asha v. State</b> <a href='#'>Follow Asha v. State</a>", false},
           {"<h3>Asha v. State</h3><a href='#'>Asha v. State: delete</a>", false},
           {"1. <a href='#'>Asha v. State</a> <i>Rs. 20</i>", false},
           {"1. <a href='#'>Asha v. State</a> <i>Rs. 0.00</i>", true},
           {"<a href='#'>Asha v. State</a> <img alt='2 units'>", false},
           {"<a href='#'>Asha v. State</a> <i>Chargeable</i>", false},
           {"<a href='#'>Asha v. State</a> <i>One credit</i>", false},
           {"<a href='#'>Asha v. State</a> <i>Extra charges apply</i>", false},
           {"<a href='#'>Asha v. State</a> <i>Paid</i>", false},
           {"<b>Asha v. State</b> <button>Select</button>", true},
           {"<b>Asha v. State</b> <button>Read it here</button>", true}}) {
    open(kResults);
    inSite("const row = document.querySelector('li'); row.onclick = () => choose(1); row.innerHTML = " +
           Json(controls + "<p>(2019) 4 SCC 1</p><p>3 March 2019</p>").dump());
    ask("SCC_OPEN_STORED_SOURCE", {{"documentId", "2019 4 scc 1"}, {"expectedCitation", "(2019) 4 SCC 1"}});
    EXPECT_EQ(inSite("return pressed.join(' ')"), isPressed ? "1" : "") << controls;
  }
}

TEST_F(ResearchScript, SaysThatJudgementsCostSomething) {
  site.pages[kResults] = kSite + "results_pressed.html";
  const std::string kSold = "SCC takes a payment or credits for these judgements, so none was opened.";
  for (const auto& [said, failure] : std::initializer_list<std::pair<std::string, std::string>>{
           {"Each judgment opened costs 1 unit.", kSold},
           {"You have 38 units left. Opening a judgment uses one of them.", kSold},
           {"Tariff: Judgment view - Rs 30 | PDF - Rs 50 | Search - free", kSold},
           {"Viewing a judgment is charged at Rs. 30 per document.", kSold},
           {"Judgments opened from this list are billed to your firm.", kSold},
           {"Your free views are used up. Further judgments cost Rs 40 each.", kSold},
           {"Full text views are charged to your account at the end of the month.", kSold},
           {"You have viewed 36 of the 50 judgments in your monthly allowance.", ""},
           {"Certified copies are charged at Rs 150 for each judgment.", ""},
           {"Subscribers read all judgments free. Non-subscribers pay Rs 50 per judgment.", ""}}) {
    open(kResults);
    inSite("document.querySelector('h1').insertAdjacentHTML('afterend', '<p>" + said + "')");
    EXPECT_EQ(ask("SCC_EXTRACT_RESULTS", {{"query", "stolen"}}).value("failure", ""), failure) << said;
    EXPECT_EQ(inSite("return pressed.join(' ')"), failure.empty() ? "1 2" : "") << said;
  }
}

TEST_F(ResearchScript, LeavesTheToolsOfACardAlone) {
  site.pages[kResults] = kSite + "results_pressed.html";
  for (const std::string name : {"><i>Email Asha v. State</i>", " aria-label='Email Asha v. State'>"}) {
    open(kResults);
    inSite(
        "const row = document.querySelector('li'); row.style.cursor = 'pointer'; row.onclick = () => "
        "choose(1);"
        "row.innerHTML = " +
        Json("<button onclick=\"press('Email'); event.stopPropagation()\"" + name +
             "✉</button><h3>Asha v. State</h3><p>(2019) 4 SCC 1</p><p>3 March 2019</p>")
            .dump());
    ask("SCC_OPEN_STORED_SOURCE", {{"documentId", "2019 4 scc 1"}, {"expectedCitation", "(2019) 4 SCC 1"}});
    EXPECT_EQ(inSite("return pressed.join(' ')"), "1") << name;
  }
}

TEST_F(ResearchScript, SavesTheJudgementThatWasAskedForAmongOthers) {
  site.pages[kResults] = kSite + "results_pressed.html";
  for (const auto& [page, pressed] : std::initializer_list<std::pair<std::string, std::string>>{
           {"saves", "2 Save judgment 2"}, {"tools", "2 Save as PDF 2"}, {"windows", "2 Save as PDF 2"}}) {
    open(kResults + "?site=" + page);
    const Json second = {{"documentId", "2019 4 scc 2"}, {"expectedCitation", "(2019) 4 SCC 2"}};
    EXPECT_EQ(ask("SCC_OPEN_STORED_SOURCE", second)["identity"]["verified"], true) << page;
    EXPECT_EQ(listed().size(), 2U) << page;
    EXPECT_EQ(ask("SCC_TRIGGER_PDF", second)["clicked"], true) << page;
    EXPECT_EQ(inSite("return pressed.join(' ')"), pressed) << page;
  }
}

TEST_F(ResearchScript, ReadsAJudgementWhosePageBringsItInParts) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  std::ofstream(page) << R"(<main></main><script>
    const parts = ["<h1>Applicant v. State</h1><p>(2019) 4 SCC 501</p><section><h2>Judgment</h2><p>1. Leave is granted.</section>",
                   "<section><p>The breach is proved beyond doubt.</section>"];
    const show = (count) => {
      document.querySelector("main").innerHTML = parts.slice(0, count).join("") + (count < 2 ? "Loading…" : "");
    };
    show(0);
    const { body } = document;
    if (parent !== window) {
      body.remove();  // It has none until the scripts above it have come.
      setTimeout(() => document.documentElement.append(body), 300);
    }
    setTimeout(show, 1000, 1);
    setTimeout(show, 3000, 2);
  </script>)";
  site.pages["/Members/NoteView.aspx"] = page;
  open(kResults);
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}, {"topDocuments", 1}});
  EXPECT_EQ(answer["resultConsolidation"]["matches"][0]["matchingParagraphs"].size(), 1U) << answer;
  open("/Members/NoteView.aspx");
  EXPECT_EQ(ask("SCC_READ_CITATION_RESULT")["text"],
            "1. Leave is granted.\n\nThe breach is proved beyond doubt.");
}

TEST_F(ResearchScript, ReadsAJudgementInAFrameOfItsPage) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  const auto text = folder.path() / "text";
  site.pages["/Members/NoteView.aspx"] = page;
  site.pages["/Members/Text.aspx"] = text;
  std::ofstream(page) << "<frameset><frame src='Tools.aspx'><frame src='Text.aspx'></frameset>";
  std::ofstream(text) << "<h1>Applicant v. State</h1><p>(2019) 4 SCC 501<h2>Judgment</h2><p>The breach is "
                         "proved beyond doubt.";
  open(kResults);
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}, {"topDocuments", 1}});
  EXPECT_EQ(answer["resultConsolidation"]["matches"][0]["matchingParagraphs"].size(), 1U) << answer;
}

TEST_F(ResearchScript, ReadsAJudgementToItsLastPage) {
  const TemporaryFolder folder;
  site.pages[kResults] = folder.path() / "list";
  site.pages["/Members/NoteView.aspx"] = folder.path() / "page";
  std::ofstream(folder.path() / "list")
      << "<p>1 judgment found<ul><li><a href='NoteView.aspx?ref=VD-1'>Asha v. State"
         "</a><p>(2019) 4 SCC 501<p>3 March 2019</ul>";
  // The server writes the number of the page into it.
  std::ofstream(folder.path() / "page") << "<h1>Asha v. State</h1><p>(2019) 4 SCC 501<h2>Judgment</h2><p>The "
                                           "breach on page @page@ is proved beyond "
                                           "doubt.<p><a href='NoteView.aspx?ref=VD-1&page=2'>2</a> <a "
                                           "href='NoteView.aspx?ref=VD-2'>Next judgment</a>";
  open(kResults);
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}});
  EXPECT_EQ(answer["resultConsolidation"]["matches"][0]["matchingParagraphs"].size(), 2U) << answer;
}

TEST_F(ResearchScript, LeavesOutWhatStandsAroundAJudgement) {
  const std::string other =
      "<p><a href='NoteView.aspx?ref=VD-2'>Banu v. Union</a>, (2018) 7 SCC 9<p>The appeal against "
      "the decree is dismissed.";
  for (const auto& around :
       {"<h3>Cases citing this judgment</h3>" + other, "<div><h4>Next judgment</h4>" + other + "</div>",
        std::string("<h3>Comments (1)</h3><p>An appeal would have been the proper remedy."),
        "<td><h3>Recent judgments</h3>" + other}) {
    EXPECT_EQ(readPage("<table><tr><td><h1>Asha v. State</h1><p>(2019) 4 SCC "
                       "501<h2>Judgment</h2><p>The suit was decreed.<p>The "
                       "appeal must therefore succeed." +
                       around)["text"],
              "The suit was decreed.\n\nThe appeal must therefore succeed.")
        << around;
  }
}

TEST_F(ResearchScript, ReadsAJudgementFromItsFirstWordsOn) {
  const std::string read = readPage(
      "<h1>Asha v. State</h1><p>(2019) 4 SCC 501<h4>Introduction</h4>"
      "<p class=j>The petitioner keeps a sewing machine in her flat.<div class=note>Rukmini comments</div>"
      "<h4>The rule</h4><p class=j>The petitioner's neighbours rely on this rule:"
      "<table><tr><td>(a)<td>No member shall carry on a trade which causes noise.</table>"
      "<p class=j>There was no noise. The learned judge heard the machine himself.<p class=j>The "
      "petitioner "
      "has sewn there for ten years.<p class=j>The petition is allowed.")["text"];
  EXPECT_TRUE(read.starts_with("The petitioner keeps a sewing machine in her flat.")) << read;
  EXPECT_NE(read.find("\n\n(a) No member shall carry on a trade which causes noise."), read.npos) << read;
}

TEST_F(ResearchScript, TakesNoItemOfAnOrderForVersus) {
  const std::string text = readPage(
      "<h1>Asha v. State</h1><p>(2019) 4 SCC 501<p>ORDER<p>Per Rao, Member<table><tr><td>1)<td>The "
      "appellant was not heard by the Forum.<tr><td>2)<td>We pass this order:<tr><td>iv)<td>The appeal is "
      "allowed.<tr><td>v)<td>No costs.</table>")["text"];
  EXPECT_TRUE(text.starts_with("1. The appellant was not heard by the Forum.")) << text;
}

TEST_F(ResearchScript, TellsThePagesOfAPrintedVolumeFromWordsOfTheCourt) {
  const std::vector<std::pair<std::string, std::string>> cases{
      {"<pre>The suit was decreed by the learned\n\n\n612    THE LAW REPORTS    [1934\n\n\njudge of the "
       "town, and rightly.</pre>",
       "The suit was decreed by the learned judge of the town, and rightly."},
      {"<p>The suit was decreed by the <span class=pb>[1044]</span> learned judge of the town.",
       "The suit was decreed by the learned judge of the town."},
      {"<p>The suit for the plot <b>ABCD</b> was decreed, as was said at <a href='/45'>[45]</a> in that "
       "case.",
       "The suit for the plot ABCD was decreed, as was said at [45] in that case."},
      {"<p>This judgment shall dispose of the following appeals, namely<p>Civil Appeal No. 212 of 1960<p>"
       "Civil Appeal No. 213 of 1960<p>which arise from one suit.",
       "This judgment shall dispose of the following appeals, namely Civil Appeal No. 212 of 1960 "
       "Civil Appeal No. 213 of 1960 which arise from one suit."},
      {"<p>1. The wall fell after years of rain.<p>- 2 -<p>WP 77 of 2011<p>Nobody had built it up.<p>2. The "
       "rent was paid in time."
       "<p>- 3 -<p>WP 77 of 2011<p>3. The findings on rent [112] and on notice [113] stand.",
       "1. The wall fell after years of rain. Nobody had built it up.\n\n2. The rent was paid in time.\n\n"
       "3. The findings on rent [112] and on notice [113] stand."},
      {"<p>Page 1 of 3<p>Issue No. 1<p>1. The wall fell.<p>Page 2 of 3<p>Issue No. 2<p>2. The rent was paid.",
       "Issue No. 1\n\n1. The wall fell.\n\nIssue No. 2\n\n2. The rent was paid."}};
  for (const auto& [text, read] : cases) {
    EXPECT_EQ(readPage("<h1>Asha v. State</h1><p>(2019) 4 SCC 501<h2>Judgment</h2>" + text +
                       "<p>The appeal must therefore fail.")["text"],
              read + "\n\nThe appeal must therefore fail.");
  }
}

TEST_F(ResearchScript, ReadsOnBelowWhatTheCourtItselfListsAndQuotes) {
  EXPECT_EQ(
      readPage(
          "<h1>Asha v. State</h1><p>(2019) 4 SCC 501<h2>Judgment</h2><p>The suit was decreed.<p>Counsel "
          "relied on:"
          "<p>(i) <a href='NoteView.aspx?ref=VD-2'>Banu v. Union</a>, (2018) 7 SCC 9"
          "<p>(ii) <a href='NoteView.aspx?ref=VD-3'>Chand v. State</a>, (2017) 3 SCC 5"
          "<div class=note>Our comment: The second one was overruled last year.</div>"
          "<p>Neither of them helps the appellant. The bank wrote to him:"
          "<p class=letter>You are called upon to show cause.<p class=letter>If you do not reply, you will "
          "have to go."
          "<p>The appeal must therefore fail.")["text"],
      "The suit was decreed.\n\nCounsel relied on:\n\n(i) Banu v. Union, (2018) 7 SCC 9\n\n"
      "(ii) Chand v. State, (2017) 3 SCC 5\n\n"
      "Neither of them helps the appellant. The bank wrote to him:\n\n"
      "You are called upon to show cause.\n\nIf you do not reply, you will have to go.\n\n"
      "The appeal must therefore fail.");
}

TEST_F(ResearchScript, ReadsTheJudgementBehindItsTab) {
  const std::string parts =
      "<div>Property - Lease - Trees</div><div style='display: none'><p>Leave granted.</p><p>The appeal "
      "fails.</p></div><div style='display: none'>Write a note on this judgment here.</div>";
  for (const auto& below : {parts, "<div>" + parts + "</div>"}) {
    const auto read = readPage(
        "<h1>Asha Rao v. State</h1><p>(2019) 4 SCC 501</p><ul><li><a "
        "href='javascript:show(0)'>Headnotes</a><li><a href='javascript:show(1)'>Judgment</a>"
        "<li><a href='javascript:show(2)'>My notes</a></ul>" +
        below);
    EXPECT_EQ(read["summary"], "Property - Lease - Trees") << below;
    EXPECT_EQ(read["text"], "Leave granted.\n\nThe appeal fails.") << below;
  }
}

TEST_F(ResearchScript, ReadsTheJudgementInADialogRatherThanWhatLiesBelow) {
  const auto read = readPage(
      "<table><tr><td><a href='NoteView.aspx?ref=VD-9'>X v. Y</a><tr><td>SEN, J.- The appeal "
      "must fail.</table><form role=dialog>Send X v. Y to a friend</form><div role=dialog>"
      "<h2>Applicant v. State</h2><p><span>Citation</span>AIR 1961 SC 1411</p>"
      "<h3>Judgment</h3><p>The appeal is allowed.");
  EXPECT_EQ(read["citation"], "AIR 1961 SC 1411") << "Only its style keeps it apart from its name.";
  EXPECT_EQ(read["text"], "The appeal is allowed.");
}

TEST_F(ResearchScript, KeepsTheWordsOfAJudgementWhole) {
  site.pages["/Members/NoteView.aspx"] = kSite + "odd_judgement.html";
  open(kResults);
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}, {"topDocuments", 1}});
  std::vector<std::string> texts;
  for (const auto& paragraph : answer["resultConsolidation"]["matches"][0]["matchingParagraphs"]) {
    texts.push_back(paragraph["text"]);
  }
  EXPECT_EQ(texts,
            (std::vector<std::string>{"The breach of an agreement or a/promise gives a right to damages.",
                                      "पक्षकार का breach क्\u200dषतिपूर्ति और संविधान का प्रश्\u200dन है।",
                                      "The breach gives a right to compensation.",
                                      "2. Whoever answers for a breach of promise pays."}));

  const auto hindi = ask("SCC_EXTRACT_RESULTS", {{"query", "संविधान"}, {"topDocuments", 1}});
  EXPECT_EQ(hindi["resultConsolidation"]["matches"][0]["matchingParagraphs"].size(), 1U);

  const Json typed = {{"query", "payment"}, {"positiveTerms", {"buyer's part-payment"}}, {"topDocuments", 1}};
  const auto printed = ask("SCC_EXTRACT_RESULTS", typed);
  EXPECT_EQ(printed["resultConsolidation"]["matches"][0]["matchingParagraphs"].size(), 1U);

  open("/Members/NoteView.aspx");
  const std::string whole = ask("SCC_READ_CITATION_RESULT")["text"];
  EXPECT_TRUE(whole.ends_with("Damages\n\n975\n\npaid")) << whole;
}

TEST_F(ResearchScript, ReadsDocumentsInTheirOwnEncoding) {
  open(kResults);
  site.type = "text/html; charset=windows-1252";
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  std::ofstream(page) << "<h1>Applicant v. State</h1><p>(2019) 4 SCC 501</p><h2>Judgment</h2><p>1. The \x93"
                         "breach\x94 \x96 if any \x96 is proved.</p>";
  site.pages["/Members/NoteView.aspx"] = page;
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}, {"topDocuments", 1}});
  EXPECT_EQ(answer["resultConsolidation"]["matches"][0]["matchingParagraphs"][0]["text"],
            "The “breach” – if any – is proved.");
}

TEST_F(ResearchScript, ReadsALongJudgementBeforeItsPageCountsAsHung) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  std::ofstream text(page);
  text << "<style>.page { display: none }</style><h1>Applicant v. State</h1><p>(2019) 4 SCC 501</p>"
          "<h2>Judgment</h2><div>";
  for (int number = 1; number <= 6'000; ++number) {
    text << number << ". The breach <span class=page>Page " << number
         << "</span> is proved beyond doubt.<br>";
  }
  text.close();
  site.pages["/Members/NoteView.aspx"] = page;
  open(kResults);
  const auto start = std::chrono::steady_clock::now();
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}, {"topDocuments", 1}});
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));
  EXPECT_EQ(answer["resultConsolidation"]["matches"][0]["matchingParagraphs"][1]["text"],
            "The breach is proved beyond doubt.");
}

TEST_F(ResearchScript, TellsHowFarItHasReadAndThatItGotNothing) {
  site.pages["/Members/NoteView.aspx"] = kSite + "citation.html";  // No document.
  open(kResults);
  const auto told = parseJson(inScript(R"(
    const ask = (type) => window.__velmorSCC({ type, query: "breach" });
    await ask("SCC_READ_SEARCH_OVERVIEW");
    const reading = ask("SCC_EXTRACT_RESULTS").catch(({ message }) => message);
    for (let step = 0; step < 100; ++step) await null;  // As far as it gets before the site answers.
    const progress = await ask("SCC_READ_EXECUTION_PROGRESS");
    return JSON.stringify([progress, await reading, await ask("SCC_READ_EXECUTION_PROGRESS")]))"));
  EXPECT_EQ(told[0], Json::parse(R"({"stage": "reading", "totalSources": 3, "currentSource": 1,
    "completedSources": 0})"));
  EXPECT_EQ(told[1], "SCC showed none of the judgements that it lists.");
  EXPECT_EQ(told[2]["currentSource"], 3);
  EXPECT_EQ(told[2]["completedSources"], 0);  // Or a site that shows nothing would never run out of time.
}

TEST_F(ResearchScript, GivesNoPlaceOfAJudgementToAnArticle) {
  const auto found = [this](const std::string& results) {
    open(kResults + results);
    const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}, {"topDocuments", 2}});
    EXPECT_FALSE(answer.contains("failure")) << results;
    std::vector<std::string> verified;
    for (const auto& match : answer["resultConsolidation"]["matches"]) {
      if (match["metadata"]["identity"]["verified"] == true) verified.push_back(match["metadata"]["doi"]);
    }
    return verified;
  };
  EXPECT_EQ(found("?count=8&articles=5"), (std::vector<std::string>{"VD-1006", "VD-1007"}));
  EXPECT_EQ(found("?count=3&articles=3"), std::vector<std::string>{}) << "That is no failure.";

  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  std::ofstream(page) << "<a href='#'>Log out</a><h1>1 result</h1><ol><li><h3><a href='NoteView.aspx?doc=7'>"
                         "On Notices</a></h3><p>(2021) 4 SCC J-12</p><p>3 May 2021</p><p>Article</p></ol>";
  site.pages[kResults] = page;
  site.pages["/Members/NoteView.aspx"] = kSite + "citation.html";  // No document.
  open(kResults);
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}});
  EXPECT_EQ(answer["items"].size(), 1U);
  EXPECT_FALSE(answer.contains("warnings")) << "No judgement is left out.";
}

TEST_F(ResearchScript, QuotesWhatIsSpelledOtherwise) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  site.pages["/Members/NoteView.aspx"] = page;
  open(kResults);
  for (const auto& [words, said] : std::initializer_list<std::pair<const char*, const char*>>{
           {"498A", "He was charged under Section 498-A of the Code."},
           {"498-A", "He was charged under Section 498A of the Code."},
           {"25-F", "It was done against Section 25F of the Act."},
           {"CrPC", "It was asked for under the Cr.P.C. by his wife."},
           {"FIR", "The F.I.R. was lodged on the day after the fire."},
           {"IPC", "The Magistrate told him of the I.P.C. He pleaded guilty."},
           {"I.P.C.", "He was charged under Section 302 IPC and acquitted."},
           {"S.138", "The complaint was made under Section 138 of the Act."},
           {"Rs.5000", "A fine of Rs. 5000 was imposed on the tenant."},
           {"arbitrat*", "The arbitrator heard both sides on three days."},
           {"Tenants evicted", "No tenant can be asked to leave within a year."},
           {"nonpayment", "It rests on the non‑payment of their wages."}}) {
    std::ofstream(page) << "<h1>Applicant v. State</h1><p>(2019) 4 SCC 501</p><h2>Judgment</h2><p>1. "
                        << said;
    const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", words}, {"topDocuments", 1}});
    EXPECT_EQ(answer["resultConsolidation"]["matches"][0]["matchingParagraphs"].size(), 1U) << words;
  }
}

TEST_F(ResearchScript, QuotesFirstWhatHasTheWordsThemselves) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  site.pages["/Members/NoteView.aspx"] = page;
  open(kResults);
  for (const auto& [words, other, said] : std::initializer_list<std::array<const char*, 3>>{
           {"rent", "The owner now takes a different view.", "The rent was paid on the first of May."},
           {"FIR", "The first court had affirmed the order.", "The F.I.R. was lodged on the next day."},
           {"Section 27", "Section 270 is not in question here.", "It can be proved under Section 27 alone."},
           {"u/s 27", "He was born in the village in 1927.", "It can be proved under Section 27 alone."},
           {"the sale of the land", "He went to the village on the same day.",
            "Its sale was never registered."}}) {
    std::ofstream(page) << "<h1>Applicant v. State</h1><p>(2019) 4 SCC 501</p><h2>Judgment</h2><p>" << other
                        << "</p><p>" << said;
    const auto answer =
        ask("SCC_EXTRACT_RESULTS", {{"query", words}, {"topDocuments", 1}, {"maxParagraphsPerDocument", 1}});
    const auto& quoted = answer["resultConsolidation"]["matches"][0]["matchingParagraphs"];
    ASSERT_EQ(quoted.size(), 1U) << words;
    EXPECT_EQ(quoted[0]["text"], said);
  }
}

TEST_F(ResearchScript, TrustsAListWhateverWordsItsJudgementsHave) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  std::ofstream(page)
      << "<h1>Applicant @n@ v. State of Example</h1><p>(2019) 4 SCC @page@</p><h2>Judgment</h2>"
         "<p>1. The goods had been stolen on the day before the fire.</p>";
  site.pages["/Members/NoteView.aspx"] = page;
  open(kResults + "?count=20");
  const auto found = [this](const char* words) {
    const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", words}, {"topDocuments", 2}});
    return answer["resultConsolidation"]["matches"].size();
  };
  EXPECT_EQ(found("stolen"), 2U);
  EXPECT_EQ(found("theft"), 12U) << "Those without quotations take no place of others.";
}

TEST_F(ResearchScript, FindsTheResultsOfEveryGroup) {
  const TemporaryFolder folder;
  const auto list = folder.path() / "list";
  const auto page = folder.path() / "page";
  site.pages = {{kResults, list}, {"/Members/NoteView.aspx", page}};
  std::ofstream(page)
      << "<h1>Applicant v. State</h1><p>(2019) 4 SCC @page@</p><h2>Judgment</h2><p>1. The @said@.";
  const auto result = [](const std::string& group, const std::string& number, const std::string& said) {
    return "<h3>" + group + "</h3><div><h4><a href='NoteView.aspx?page=" + number + "&said=" + said +
           "'>Applicant v. State</a></h4><p>(2019) 4 SCC " + number + "</p><p>" + number +
           " March 2019</p></div>";
  };
  for (const auto& [one, other] :
       std::initializer_list<std::pair<const char*, const char*>>{{"Supreme Court", "High Courts"},
                                                                  {"Civil", "Criminal (1)"},
                                                                  {"Reportable 1", "Non-reportable 1"}}) {
    std::ofstream(list) << "<main><p>2 results</p>" << result(one, "11", "theft is proved")
                        << result(other, "12", "goods had been stolen");
    open(kResults);
    const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "theft"}});
    EXPECT_EQ(answer["resultConsolidation"]["matches"].size(), 2U) << other;
  }
}

TEST_F(ResearchScript, TellsByWordsWhetherAListWithoutACountIsOneOfResults) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  std::ofstream(page)
      << "<h1>Applicant v. State</h1><p>(2019) 4 SCC 501</p><p>Bench: Rao, J.</p><h2>Judgment</h2>"
         "<p>1. The workmen’s leases were cancelled.</p>";
  site.pages["/Members/NoteView.aspx"] = page;
  open(kResults);
  EXPECT_EQ(listed().size(), 3U);
  inSite("document.querySelector('h1').textContent = 'Judgments'");
  const auto has = [this](Json request) {
    request["topDocuments"] = 1;
    return !ask("SCC_EXTRACT_RESULTS", request).contains("failure");
  };
  for (const auto* words : {"lease", "cancellable", "Rao", "\"workman's lease\" heron"}) {
    EXPECT_TRUE(has({{"query", words}})) << words;
  }
  EXPECT_FALSE(has({{"query", "heron"}, {"positiveTerms", {"leases"}}}));
  EXPECT_TRUE(has({{"query", "heron"}, {"includeSynonyms", true}}));
  for (const std::string count : {"1 result", "Total: 1", "5 items", "All (5)", "1 – 5 of 120", "Page 1 of 3",
                                  "Your search returned 5 judgments", "Total: 0", "No match found"}) {
    inSite("document.querySelector('h1').textContent = '" + count + "'");
    EXPECT_TRUE(has({{"query", "heron"}})) << count;
  }
  inSite("document.querySelector('h1').textContent = 'Judgments'");
  std::ofstream(page, std::ios::app) << "<p>Log in to read the full judgment.</p>";
  EXPECT_TRUE(has({{"query", "heron"}}));
}

TEST_F(ResearchScript, GivesNoJudgementACitationThatMayBeAnothers) {
  const TemporaryFolder folder;
  const auto list = folder.path() / "list";
  const auto page = folder.path() / "page";
  std::ofstream(list)
      << "<h1>2 results</h1><ol><li><a href='NoteView.aspx?ref=VD-1&own=(2019) 4 SCC 501'>Applicant v. "
         "State</a><p>(2019) 4 SCC 501</p><p>3 March 2019</p>"
         "<li><a href='NoteView.aspx?ref=VD-2&own='>Applicant v. State</a><p>Related: (2019) 7 SCC 9"
         "</p><p>4 March 2019</p></ol>";
  std::ofstream(page)
      << "<h1>Applicant v. State</h1><p>@own@</p><h2>Judgment</h2><p>1. The breach is proved.";
  site.pages[kResults] = list;
  site.pages["/Members/NoteView.aspx"] = page;
  open(kResults);
  const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}});
  const auto& matches = answer["resultConsolidation"]["matches"];
  ASSERT_EQ(matches.size(), 2U);
  EXPECT_EQ(matches[0]["citation"], "(2019) 4 SCC 501");
  EXPECT_EQ(matches[1]["citation"], "");
}

TEST_F(ResearchScript, OpensAStoredJudgementAndItsFullScreen) {
  open(kResults);
  const auto opened = ask("SCC_OPEN_STORED_SOURCE", kSecond);
  EXPECT_EQ(opened["identity"]["verified"], true);
  EXPECT_EQ(opened["identity"]["citation"], kSecond["expectedCitation"]);
  EXPECT_EQ(opened["judgment"],
            Json::parse(R"({"kind": "scc_judgment", "documentId": "VD-1002", "truncated": false})"));
  EXPECT_EQ(ask("SCC_TRIGGER_PDF", kSecond),
            Json::parse(R"({"openingViewer": true, "verified": true, "clicked": false})"));
  ASSERT_EQ(windows.size(), 1U);

  open(windows.front().substr(site.url.size()));
  const auto read = ask("SCC_READ_CITATION_RESULT", kSecond);
  EXPECT_EQ(read["sourceIdentity"], opened["identity"]);
  EXPECT_EQ(read["caseNumber"], "Civil Appeal No. 12 of 2018");
  EXPECT_EQ(read["text"],
            "1. The appeal arises from an agreement of sale, and follows (1999) 2 SCC 3 of 3 March 1999.\n\n"
            "2. The breach of a contract gives a right to damages that the parties could foresee.\n\n"
            "3. The buyer had paid only a part of the price. The appeal is dismissed.");
  auto other = kSecond;
  for (const auto* day : {"4.3.2019", "4/MAR/2019", "4 MARCH,2019", "2019/03/04"}) {
    other["expectedDate"] = day;
    EXPECT_EQ(ask("SCC_READ_CITATION_RESULT", other)["sourceIdentity"]["verified"], false) << day;
  }
  other = kSecond;
  other["expectedCitation"] = "(1999) 2 SCC 3";  // This judgement only mentions it.
  EXPECT_EQ(ask("SCC_TRIGGER_PDF", other)["clicked"], false);
  EXPECT_EQ(inSite("return typeof window.saved"), "undefined");
  EXPECT_EQ(ask("SCC_TRIGGER_PDF", kSecond)["clicked"], true);
  EXPECT_EQ(inSite("return String(window.saved)"), "true");
}

TEST_F(ResearchScript, SavesWithWhatSavesTheJudgementAndNothingElse) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  site.pages["/Members/NoteView.aspx"] = page;
  const auto isClicked = [&](const std::string& tools) {
    std::ofstream(page) << "<meta charset=utf-8><h1>Applicant v. State</h1>" << tools
                        << "<p>1. The appeal is dismissed.</p><script>pressed = ''; onclick = ({target}) => {"
                           "const asked = document.querySelector('[value]:checked')?.value ?? '';"
                           "if (target.matches('button')) pressed += target.textContent + asked }</script>";
    open("/Members/NoteView.aspx");
    return ask("SCC_TRIGGER_PDF")["clicked"] == true;
  };
  struct Case {
    const char *tools, *pressed;
  };
  for (const auto& [tools, pressed] : std::initializer_list<Case>{
           {"<button>Print</button><button>Download</button><button>Judgment (PDF, 214 KB)</button>",
            "Judgment (PDF, 214 KB)"},
           {"<button>PDF</button><button>Save Document</button>", "Save Document"},
           {"<button>Save</button><button>Email PDF</button><button>Download Word</button>"
            "<button>Download PDF (₹50)</button><button>हिन्दी PDF</button><button>Print this page</button>"
            "<button onclick='window.print()'>Print</button>",
            ""},
           {"<details><summary>Download ▾</summary><button>Word</button><button>PDF</button></details>",
            "PDF"},
           {"<details><summary>Download ▾</summary><button>Word (1 credit)</button><button>PDF</button>"
            "</details>",
            "PDF"},
           {"<button onclick=\"nextElementSibling.hidden = false\">Download PDF</button><div hidden><p>This "
            "PDF "
            "uses 1 credit. You have 12 "
            "left.</p><div><button>Download</button><button>No</button></div></div>",
            "Download PDF"},
           {"<details><summary>Tools</summary><button>Share</button><button>Print</button></details>",
            "Print"},
           {"<details><summary>Tools</summary><button>Share</button><button>Save</button></details>", ""},
           {"<details><summary>Print</summary><form><label><input type=radio name=pages checked>This "
            "page</label><label><input type=radio name=pages value=' all'>All pages</label>"
            "<button type=button>Save</button></form></details>",
            "Save all"},
           {"<p><button>PDF</button> Rs 75 each</p><p>X v. Y "
            "<button>PDF</button></p><button>Download</button>",
            "Download"},
           {"<p><button>Share</button> <button>PDF</button> (1 unit) <button>Print</button></p>", "Print"},
           {"<button>Create PDF (free)</button> 0 units", "Create PDF (free)"},
           {"<button title='Send the PDF by e-mail'>PDF</button><button>Download</button>", "Download"},
           {"<button data-open='/Members/Print.aspx?n=1'>Print or save (P)</button>", "Print or save (P)"},
           {"<button data-open='/Members/Print.aspx?n=1'>E-mail (E)</button>", ""},
           {"<header><button>Download</button></header>", ""},
           {"<header><details><summary>Export</summary><button>PDF</button></details></header>", "PDF"},
           {"<form><input type=checkbox checked value=' mailed'> Also e-mail it<br><button type=button>PDF"
            "</button></form>",
            "PDF"},
           {"<select><option value=' Word'>Word<option value=' as PDF'>PDF</select><button>Download</button>",
            "Download as PDF"},
           {"<form><select><option value=' mailed'>E-mail<option value=' here'>Save to disk</select>"
            "<button type=button>Get PDF</button></form>",
            "Get PDF here"},
           {"<form><input type=radio value=' mailed' checked>E-mail <input type=radio>Fax<button type=button>"
            "Get PDF</button></form>",
            ""},
       }) {
    EXPECT_EQ(isClicked(tools), *pressed != 0) << tools;
    EXPECT_EQ(inSite("return pressed"), pressed) << tools;
  }

  // The program drops the answer of a page that has another address by then.
  EXPECT_TRUE(isClicked("<a href='#pdf'>PDF</a>"));
  EXPECT_EQ(inSite("return location.hash"), "");
  EXPECT_TRUE(isClicked("<a href='Search.aspx'>PDF</a>"));
  awaitPage("/Members/Search.aspx");
  EXPECT_TRUE(isClicked("<form action='Print.aspx'><input type=submit value='Print / Save'></form>"));
  awaitPage("/Members/Print.aspx");
}

/// Two cases can begin on one page of a report, and every report spells its parties in a way of its own.
TEST_F(ResearchScript, KnowsAJudgementUnderAnotherIdByItsParties) {
  open("/Members/NoteView.aspx?n=2&page=502&kind=Judgment&ref=VD-2");
  const auto isExpected = [this](const std::string& title, const std::string& expected) {
    inSite("document.querySelector('h1').textContent = " + Json(title).dump());
    auto source = kSecond;
    source["expectedTitle"] = expected;
    return ask("SCC_READ_CITATION_RESULT", source)["sourceIdentity"]["verified"] == true;
  };
  struct Case {
    const char *one, *other;
    bool areSame;
  };
  for (const auto& [one, other, areSame] : std::initializer_list<Case>{
           {"X v. Y", "X v. Y", true},
           {"State of Maharashtra v. A", "A vs State of Maharashtra & Ors.", true},
           {"M/s Heron Mills v. State of Goa", "Heron Mills (P) Ltd. v. State of Goa & Anr.", true},
           {"Ramesh Kumar (Dead) by LRs v. Union of India", "RAMESH KUMAR VERSUS UNION OF INDIA & ORS.",
            true},
           {"K. V. Rao v. State of U.P.", "Kota Venkat Rao V/s State of Uttar Pradesh", true},
           {"José Dias v. Delhi Corpn.", "Jose Dias v. Delhi Corporation", true},
           {"CIT v. Heron Mills", "Commissioner of Income Tax v. Heron Mills", true},
           {"Harish Chaudhary v. Laxmi Devi", "Harish Chowdhury v. Lakshmi Devi", true},
           {"A v. State of Goa", "B v. State of Goa", false},
           {"Balbir Singh v. State of Punjab", "Jagtar Singh v. State of Punjab", false},
           {"Ram v. State of Punjab", "Ramesh v. State of Punjab", false},
           {"K.V. Rao v. State of Goa", "P.V. Rao v. State of Goa", false},
           {"A v. Village No. 3", "A v. Village No. 38", false},
       }) {
    EXPECT_EQ(isExpected(one, other), areSame) << one;
    EXPECT_EQ(isExpected(other, one), areSame) << other;
  }
  EXPECT_TRUE(isExpected("A v. B", "")) << "Not every source has parties.";
}

TEST_F(ResearchScript, TellsJudgementsFromOtherPages) {
  open("/Members/NoteView.aspx?n=1&page=501&kind=Article");
  EXPECT_EQ(ask("SCC_READ_CITATION_RESULT"), (Json{{"found", false}}));
  open("/Members/FindByCitation.aspx");
  EXPECT_EQ(ask("SCC_READ_CITATION_RESULT"), (Json{{"found", false}}));

  for (const std::string title :
       {"Applicant V/s State", "Cruelty to Trees, In re", "Reference by the President"}) {
    open("/Members/NoteView.aspx?n=1&page=501&kind=");
    inSite("document.querySelector('h1').textContent = '" + title + "'");
    EXPECT_EQ(ask("SCC_READ_CITATION_RESULT")["found"], true) << title;
  }

  open("/Members/NoteView.aspx?n=1&page=501&kind=Judgment");
  inSite(
      "for (let n = 4; n < 600; ++n) document.querySelector('main').append("
      "Object.assign(document.createElement('p'), {textContent: `${n}. ${'The appeal fails. "
      "'.repeat(9)}`}))");
  const auto read = ask("SCC_READ_CITATION_RESULT");
  EXPECT_EQ(read["text"].get<std::string>().size(), 30'000U);
  EXPECT_EQ(read["truncated"], true);
  EXPECT_EQ(read["judgment"]["truncated"], false) << "The site shows the whole of it.";
}

TEST_F(ResearchScript, NamesACaseAfterItsPartiesHoweverTheyAreSetOut) {
  for (const auto& [top, name] : std::initializer_list<std::pair<const char*, const char*>>{
           {"<p>Heron Bank<br>... Financial Creditor</p><p>AND</p><p>1. Dye Works<br>... Corporate "
            "Debtor</p>",
            "Heron Bank v. Dye Works"},
           {"<p>BETWEEN:</p><p>1. ASHA RAO<br>AGED 61</p><p>2. K. SEN</p><p>... PETITIONERS</p><p>AND:</p>"
            "<p>1. STATE OF GOA</p><p>2. THE COLLECTOR</p><p>... RESPONDENTS</p>",
            "ASHA RAO v. STATE OF GOA"},
           {"<p>PETITIONER/S:</p><p>ASHA RAO, AGED 61 YEARS, W/O. K. RAO, HERON HOUSE, NEAR THE OLD MILL, "
            "DEVPURA, GOA</p><p>RESPONDENT/S:</p><p>1 &nbsp; STATE OF GOA</p><p>2 &nbsp; THE COLLECTOR</p>",
            "ASHA RAO v. STATE OF GOA"},
           {"<p>Petitioner :- Asha Rao</p><p>Respondent :- State</p>", "Asha Rao v. State"},
           {"<p>Asha Rao</p><p>PAN: AAXPB0000X</p><p>VERSUS / बनाम</p><p>State</p>", "Asha Rao v. State"},
           {"<p>Forum for Social Justice v. State</p><p>Mr. V. Rao for the petitioner</p>",
            "Forum for Social Justice v. State"},
           {"<p>Case Title – Asha Rao v. State</p>", "Asha Rao v. State"},
           {"<p>High Court of Goa · Asha Rao v. State · Order dated 3 March 2019</p>", "Asha Rao v. State"},
           {"<p>Asha Rao</p><p>Versus</p><p>1. State</p><p>)</p><p>2. Collector</p>", "Asha Rao v. State"},
           {"<p>1</p><p>(Asha Rao Vs. State of Goa)</p>", "Asha Rao Vs. State of Goa"},
           {"<table><tr><td>1</td><td>Whether it may be reported ?</td></table><p>Asha "
            "Rao<br>Versus<br>State</p>",
            "Asha Rao v. State"},
           {"<p>Asha Rao, Plaintiff — Appellant</p><p>v.</p><p>State — Respondent.</p>", "Asha Rao v. State"},
           {"<div>Asha Rao<br>Versus<br>State<br>Present: Mr. K. V. Sen for the petitioner, who lives in "
            "Devpura<br>Mr. D. Rao with Ms. L. Pillai and Mr. S. Khan for the State of Goa, instructed by "
            "its Solicitor in Panaji<br>Reported as 2019 SCC OnLine SC 77 : (2019) 2 Heron 12</div>",
            "Asha Rao v. State"},
           {"<p>BEFORE K. V. SEN, J.</p><p>Asha Rao, aged 61 years, widow of K. Rao, residing at Heron "
            "House, near the old mill, Devpura, Goa<br>... Petitioner/Accused No.2<br>versus<br>State, "
            "through the Secretary to the Government, Department of Home Affairs, Panaji<br>... Opp. "
            "Party</p>",
            "Asha Rao v. State"}}) {
    const auto read = readPage(
        std::string("<p>(2019) 4 SCC 501</p><p>High Court of Goa</p><p>Civil Appeal No. 12 of 2018</p>") +
        top +
        "<p>With Civil Appeal No. 13 of 2018</p><p>With report dated 1 March 2019</p>"
        "<h2>Judgment</h2><p>% 3 March 2019</p><p>1. Leave granted.</p><p>2. The appeal fails.</p>");
    EXPECT_EQ(read["partyName"], name);
    EXPECT_EQ(read["caseNumber"], "Civil Appeal No. 12 of 2018") << name;
    EXPECT_EQ(read["date"], "3 March 2019") << name;
    EXPECT_EQ(read["text"], "1. Leave granted.\n\n2. The appeal fails.") << name;
  }
}

TEST_F(ResearchScript, ReadsAJudgementAmongWhatOtherPagesHaveAroundIt) {
  struct Page {
    std::string top, judgement, date, text;
  };
  const std::string judgement = "<p>1. Leave granted.</p><p>2. The appeal fails.</p>";
  const std::string text = "1. Leave granted.\n\n2. The appeal fails.";
  const auto placed = [](std::initializer_list<std::pair<int, const char*>> lines) {
    std::string page;
    for (const auto& [top, line] : lines)
      page += "<div style='top: " + std::to_string(top) + "px'>" + line + "</div>";
    return page;
  };
  for (const auto& page : std::initializer_list<Page>{
           {"<h1>Of wells and widows</h1><p>7 April 2019</p><p>Friends, many of my juniors ask me what the "
            "word in "
            "this section means.</p><p>Supreme Court of India<br>Asha Rao v. State<br>(2019) 4 SCC 501<br>3 "
            "March "
            "2019</p>",
            judgement, "3 March 2019", text},
           {"<span>Journals</span> | <span>News</span><ol><li>Home<li>Judgments<li>2019</ol><p>Case Name: "
            "Asha Rao, "
            "Appellant v. State, Respondent (Supreme Court of India)</p><p>Supreme Court of "
            "India</p><p>(2019) 4 SCC "
            "501</p><p>Posted: 7 April 2019</p><p>Date of order: 03/03/2019</p>",
            judgement, "03/03/2019", text},
           {"<p>Cites 1 doc</p><p>Heron v. Orchard on 4 May, 1999</p><p>Tags: wells</p><p>Supreme Court of "
            "India</p>"
            "<p>Asha Rao v. State on 3 March, 2019</p><p>(2019) 4 SCC 501</p>",
            judgement, "3 March, 2019", text},
           {"<p>Publish Date: 05/04/2019</p><h1>Asha Rao v. State</h1><p>It struck down the rule, by two to "
            "one. (2019) 4 SCC 501, decided 3 March 2019.</p><p>by the Supreme Court of India</p>",
            judgement, "3 March 2019", text},
           {"<h1>Asha Rao v. State</h1><p>(2019) 4 SCC 501</p><p>Supreme Court of India</p>",
            judgement + "<p>(K. SEN, J.)</p><p>New Delhi; March 3, 2019.</p>", "March 3, 2019",
            text + "\n\n(K. SEN, J.)\n\nNew Delhi; March 3, 2019."},
           {placed({{10, "Asha Rao v. State"}, {30, "(2019) 4 SCC 501"}, {50, "Supreme Court of India"}}),
            placed({{70, "3 March 2019"},
                    {100, "1. The appellant has lived in the house since it was"},
                    {120, "built on 2.5.1999. She has paid the rent for it ever since."},
                    {140, "The respondent does not deny that."},
                    {180, "2. He says that she was to leave the house once he had"},
                    {200, "built another. No such promise was proved."}}),
            "3 March 2019",
            "1. The appellant has lived in the house since it was built on 2.5.1999. She has paid the rent "
            "for it ever "
            "since. The respondent does not deny that.\n\n2. He says that she was to leave the house once he "
            "had built "
            "another. No such promise was proved."},
           {"<h1>Asha Rao v. State</h1><p>(2019) 4 SCC 501</p><p>Supreme Court of India</p><p>3 March "
            "2019</p>",
            "<x-text>The appellant was told to <b>[502]</b>leave the house.</x-text><x-text>She did not. The "
            "appeal "
            "<b>[503]</b>must succeed.</x-text><x-text>The respondent shall pay the costs.</x-text>",
            "3 March 2019",
            "The appellant was told to leave the house.\n\nShe did not. The appeal must succeed.\n\nThe "
            "respondent "
            "shall pay the costs."}}) {
    const auto read = readPage(page.top + page.judgement);
    EXPECT_EQ(read["partyName"], "Asha Rao v. State") << page.top;
    EXPECT_EQ(read["court"], "Supreme Court of India") << page.top;
    EXPECT_EQ(read["date"], page.date) << page.top;
    EXPECT_EQ(read["text"], page.text) << page.top;
  }
}

TEST_F(ResearchScript, FindsByCitationAndConfirmsTheFullPrint) {
  open("/Members/FindByCitation.aspx");
  const auto parsed = ask("SCC_PARSE_CITATION", {{"citation", " (2019)  4 SCC 501 "}});
  const Json request = {{"citation", " (2019)  4 SCC 501 "}, {"parsed", parsed}};
  EXPECT_EQ(ask("SCC_FIND_BY_CITATION", {{"request", request}}), Json::object());
  EXPECT_EQ(inSite("return window.typed"), "(2019) 4 SCC 501");

  // A report can have a list for each of its courts.
  open("/Members/FindByCitation.aspx");
  inSite(
      "document.querySelector('main').innerHTML = '<form><select><option>AIR<option>SCC OnLine</select>"
      "<select><option>Bom<option>Del</select><input aria-label=Year><input aria-label=Page><button "
      "type=button>Find</button>'");
  EXPECT_EQ(ask("SCC_FIND_BY_CITATION", {{"request", {{"citation", "2019 SCC OnLine Del 77"}}}}),
            Json::object());
  EXPECT_EQ(inSite("return [...document.forms[0].elements].map(({ value }) => value).join()"),
            "SCC OnLine,Del,2019,77,");

  open("/Members/FindByCitation.aspx");
  inSite(
      "document.querySelector('main').innerHTML = '<label>Citation <input></label>"
      "<button type=button onclick=\"typed = this\">Delete my notes</button>'; typed = ''");
  EXPECT_EQ(ask("SCC_FIND_BY_CITATION", {{"request", {{"citation", "(2019) 4 SCC 501"}}}})["failure"],
            "Find by Citation submit button was not found.");
  EXPECT_EQ(inSite("return window.typed"), "");

  open("/Members/Print.aspx");
  EXPECT_EQ(ask("SCC_CONFIRM_TRUEPRINT", kSecond)["confirmed"], false) << "It prints another judgement.";
  auto first = kSecond;
  first["expectedCitation"] = "(2019) 4 SCC 501";
  EXPECT_EQ(ask("SCC_CONFIRM_TRUEPRINT", first), (Json{{"confirmed", true}, {"pages", 12}}));
  EXPECT_EQ(inSite("return String(window.saved)"), "true");

  inSite(
      "document.querySelector('main span').outerHTML ="
      "'<p>Page: 514</p><p>The bond of sale, which was lost, had 20 pages.</p>'");
  EXPECT_EQ(ask("SCC_CONFIRM_TRUEPRINT", first), (Json{{"confirmed", true}})) << "Nothing tells how many.";

  inSite(
      "document.querySelector('main').innerHTML = '<p>(2019) 4 SCC 501</p>"
      "<label><input type=radio name=as checked>Save as a PDF file</label><label><input type=radio "
      "name=as>Send to the printer</label>"
      "<button onclick=\"saved = this.textContent\">Continue</button><button>Save to my folder</button>'");
  ask("SCC_CONFIRM_TRUEPRINT", first);
  EXPECT_EQ(inSite("return window.saved"), "Continue");

  inSite(
      "document.querySelector('main').innerHTML = '<p>(2019) 4 SCC 501</p>"
      "<div>Certified copy, delivered as PDF in two days (Rs 150) <button>Get PDF</button></div>"
      "<div><button>Save to my folder</button></div>"
      "<div>The full judgment, as it stands in the report, 12 pages <button>Download</button></div>"
      "<p>Copies are for the use of the member alone.</p>';"
      "onclick = ({ target }) => { saved = target.textContent; }");
  ask("SCC_CONFIRM_TRUEPRINT", first);
  EXPECT_EQ(inSite("return window.saved"), "Download");
}

TEST_F(ResearchScript, PressesOnlyWhatSavesInAPrintView) {
  const std::string kAsks =
      "<button onclick=\"nextElementSibling.hidden = false\">Save</button><div hidden><p>Do you want it as "
      "TruePrint? ";
  const std::string kAnswers = "</p><button>Yes</button> <button>No</button></div>";
  for (const auto& [tools, pressed] : std::initializer_list<std::pair<std::string, std::string>>{
           {"<button disabled>Save</button><script>setTimeout(() => { "
            "document.querySelector('button').disabled "
            "= false }, 3000)</script>"
            "<button>Save to matter</button><button>Continue</button>",
            "Save"},
           {kAsks + kAnswers, "Save,Yes"},
           {kAsks + "A TruePrint uses 1 credit." + kAnswers, "Save"},
           {"<button>Save</button> <button>Print</button> <a href='#'>Request TruePrint</a>", "Save"},
           {"<label><input type=checkbox checked>Also add it to the shared "
            "folder</label><button>Save</button>",
            "Save"},
           {"<p>Saving is chargeable.</p><button>Save</button>", ""},
           {"<p>Points required: 5, points available: 240</p><button>Save</button>", ""},
           {"<table><tr><td>2 credits<td><button>Save as PDF</button><tr><td>For all<td><button>Save to "
            "matter</button></table>",
            ""}}) {
    const TemporaryFolder folder;
    site.pages["/Members/Print.aspx"] = folder.path() / "page";
    std::ofstream(folder.path() / "page")
        << "<p>(2019) 4 SCC 501<p>All pages (12)</p>" << tools
        << "<script>pressed = []; onclick = ({target}) => { if "
           "(target.matches('a, button')) pressed.push(target.textContent); }</script>";
    open("/Members/Print.aspx");
    hasten(3);
    const auto answer = ask("SCC_CONFIRM_TRUEPRINT", {{"expectedCitation", "(2019) 4 SCC 501"}});
    EXPECT_EQ(inSite("return pressed.join()"), pressed) << tools;
    EXPECT_EQ(inSite("return String(document.querySelectorAll(':checked').length)"), "0") << tools;
    if (pressed.empty()) {
      EXPECT_EQ(answer["failure"],
                "SCC takes a payment or credits for this PDF, so it wasn't saved. See the page below.");
    }
  }
}

TEST_F(ResearchScript, HasAPdfMadeOnceAndForThePersonAlone) {
  const std::string opens = "<button onclick='nextElementSibling.hidden = false'>Save</button><div hidden>";
  for (const auto& [tools, pressed] : std::initializer_list<std::pair<std::string, std::string>>{
           {"<button onclick=\"nextSibling.data = 'We are making your PDF.'\">Save</button> ", "Save"},
           {"<button onclick='this.remove()'>Save</button>", "Save"},
           {"<div onclick='setTimeout(() => { this.innerHTML += 1 })'><button>Save</button></div>", "Save"},
           {"<button>Download</button> or <button>Save</button> <button>Download</button>", "Download"},
           {"<button>Continue</button>", "Continue"},
           {"<div><button onclick='go(this)'>Next</button></div><div hidden><button>Back</button><button "
            "onclick='go(this)'>Next</button></div><div hidden><button>Save</button></div><script>function "
            "go(step) { step.parentNode.hidden = true; step.parentNode.nextSibling.hidden = false; "
            "}</script>",
            "Next,Next,Save"},
           {"<button>Next</button>", ""},
           {opens + "<input type=checkbox checked value=' shared'>Share it with my "
                    "team<button>Save</button></div>",
            "Save,Save"},
           {"<p>It has no TruePrint.</p>" + opens + "Shall others have it, too? <button>Yes</button></div>",
            "Save"},
           {"<input type=radio name=way value=' mailed' checked>E-mail <input type=radio name=way "
            "value=' here'>Download <button>Continue</button>",
            "Continue here"},
           {"<p>You have reached your 50 downloads. Meera Iyer can allow more.</p><button>Continue</button>",
            ""}}) {
    const TemporaryFolder folder;
    site.pages["/Members/Print.aspx"] = folder.path() / "page";
    std::ofstream(folder.path() / "page")
        << "<p>(2019) 4 SCC 501</p>" << tools
        << "<script>pressed = []; addEventListener('click', ({target}) => { if (target.matches('button')) "
           "pressed.push(target.textContent + (document.querySelector(':checked')?.value ?? '')); }, "
           "true)</script>";
    open("/Members/Print.aspx");
    hasten(10);
    for (int looks = 0; looks < 3; ++looks) {
      const auto answer = ask("SCC_CONFIRM_TRUEPRINT", {{"expectedCitation", "(2019) 4 SCC 501"}});
      EXPECT_EQ(answer.contains("failure"), pressed.empty()) << tools;
    }
    EXPECT_EQ(inSite("return pressed.join()"), pressed) << tools;
  }
}

TEST_F(ResearchScript, SavesTheNextPdfWhereOnePageShowsAll) {
  open("/Members/Print.aspx");
  inSite(
      "document.querySelector('main').innerHTML = '<button onclick=\"saved = (window.saved ?? 0) + "
      "1\">Save'");
  hasten(10);
  for (const auto* saved : {"1", "2"}) {
    inSite("history.pushState({}, '', 'NoteView.aspx')");
    ask("SCC_TRIGGER_PDF", kSecond);
    inSite("history.pushState({}, '', 'Print.aspx')");
    ask("SCC_CONFIRM_TRUEPRINT");
    EXPECT_EQ(inSite("return String(window.saved)"), saved);
  }
}

TEST_F(ResearchScript, TellsOnceTheSiteHasNothingByACitation) {
  // What the page says before it is asked and while it looks, for how long it does, and its answer
  for (const auto& [page, hasNone] : std::initializer_list<std::pair<Json, bool>>{
           {{"", "", 0, "No document has this citation."}, true},
           {{"", "0 results", 5500, "It opens in a new window."}, false},
           {{"No documents in your folder", "", 0, "No documents in your folder"}, false}}) {
    open("/Members/FindByCitation.aspx");
    inSite("const [before, meanwhile, time, answer] = " + page.dump() + R"(;
        const line = document.querySelector('main').appendChild(document.createElement('p'));
        line.textContent = before;
        document.querySelector('main button').onclick = async () => {
          line.textContent = meanwhile;
          await new Promise((done) => setTimeout(done, time));
          await fetch('/');
          line.textContent = answer;
        })");
    ask("SCC_FIND_BY_CITATION", {{"request", {{"citation", "(2019) 4 SCC 501"}}}});
    bool told = false;
    for (int looks = 0; looks < 26 && !told; ++looks) {
      inSite("await new Promise((done) => setTimeout(done, 250))");
      told = ask("SCC_READ_EXECUTION_PROGRESS")["failed"];
    }
    EXPECT_EQ(told, hasNone) << page;
  }
}

TEST_F(ResearchScript, FindsItsWayInAnotherLayout) {
  site.pages[kResults] = kSite + "results_in_table.html";
  open(kResults);
  EXPECT_EQ(ask("SCC_READ_FACETS")["facets"][1],
            (Json{{"path", {"Indian courts", "Delhi High Court"}}, {"countText", "1"}}));
  EXPECT_EQ(ask("SCC_APPLY_FACETS",
                {{"facetPaths", Json::array({Json::array({"Indian courts", "High Court of Delhi"})})}}),
            Json::object());
  EXPECT_EQ(inSite("return document.querySelector('[aria-checked=true]').textContent"), "Delhi High Court 1");
  EXPECT_EQ(listed(), std::vector<std::string>{"VX-12"});
  EXPECT_EQ(ask("SCC_APPLY_FACETS", {{"facetPaths", Json::array()}}), Json::object());
  EXPECT_EQ(ask("SCC_APPLY_SORT", {{"sortOrder", "chronologicalOldest"}}), Json::object());
  EXPECT_EQ(listed(), (std::vector<std::string>{"VX-13", "VX-12", "VX-77"}));
  for (const auto* id : {"VX-12", "VX-77"}) {
    const auto opened = ask("SCC_OPEN_STORED_SOURCE", {{"documentId", id}, {"includeJudgment", true}});
    EXPECT_EQ(opened["judgment"]["documentId"], id);
  }
}

TEST_F(ResearchScript, FindsEveryResultWhereNoneHasAnElementOfItsOwn) {
  site.pages[kResults] = kSite + "results_without_rows.html";
  for (const std::string layout : {"headings", "courts", "above", "excerpts", "terms", "rows", "tables",
                                   "breaks", "font", "lines", "names", "dated", "cited", "uncounted"}) {
    open(kResults + "?layout=" + layout);
    EXPECT_EQ(ask("SCC_APPLY_SORT", {{"sortOrder", "relevance"}}), Json::object()) << layout;
    const auto answer = ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}});
    EXPECT_EQ(answer["items"].size(), 4U) << layout;
    std::vector<std::string> verified;
    for (const auto& match : answer["resultConsolidation"]["matches"]) {
      EXPECT_EQ(match["metadata"]["court"], "Supreme Court of India") << layout;
      if (match["metadata"]["identity"]["verified"] == true) verified.push_back(match["citation"]);
    }
    EXPECT_EQ(verified, (std::vector<std::string>{"(2019) 4 SCC 501", "(2019) 4 SCC 502", "(2019) 4 SCC 503",
                                                  "(2019) 4 SCC 504"}))
        << layout;
  }
}

TEST_F(ResearchScript, TakesNoOtherCaseForTheOnlyResult) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  site.pages[kResults] = page;
  const std::string other = "<a href='NoteView.aspx?ref=VD-9'>X v. Y</a>";
  const std::string title = "<a href='NoteView.aspx?ref=VD-1'>Applicant v. State</a>";
  const std::string facts = "<p>(2019) 4 SCC 501</p><p>3 March 2019</p>";
  for (const auto& body :
       {"<ul><li>" + other + "</ul><h2>Search results</h2><h3>" + title + "</h3>" + facts,
        "<ol><li>" + title + facts + "<p>12 matches in this document</p></ol><h2>History</h2><div><ul><li>" +
            other,
        "<div><h3>" + title + "</h3>" + facts + "</div><div><h3>Recently viewed</h3>" + other + facts,
        "<p>1 of 120 shown</p><div>" + title + facts + "</div><h3>Your notes</h3><div>" + other + "</div>",
        "<p>Total selected: 0</p><ul><li>" + title + "</ul>",
        "<div><h3>Continue reading</h3><div>" + other + facts + "</div></div><h3>Results</h3><div>" + title +
            facts + "</div>",
        "<table><tr><td>" + title + facts + "<tr><td><b>Other members also opened</b><tr><td>" + other +
            facts + "</table>",
        "<div><div>" + title + facts + "</div><div><i>Sponsored</i> " + other + facts + "</div></div>"}) {
    std::ofstream(page) << "<main><p>1 result</p>" << body;
    open(kResults);
    EXPECT_EQ(listed(), std::vector<std::string>{"VD-1"}) << body;
  }
}

TEST_F(ResearchScript, ListsNoResultsForOtherWords) {
  open(kResults);
  EXPECT_EQ(listed().size(), 3U);
  inSite(
      "document.querySelector('ol').insertAdjacentHTML('beforebegin', '<p>No results for <b>notice</b>. "
      "Showing results for <a href=#>lease</a> instead.')");
  EXPECT_EQ(ask("SCC_READ_SEARCH_OVERVIEW")["noResults"], true);
}

TEST_F(ResearchScript, ListsResultsBesideAnEmptyFolder) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  site.pages[kResults] = page;
  std::ofstream(page) << "<main><p>2 judgments found</p><p>No documents in this folder</p><ul>"
                         "<li><a href='NoteView.aspx?ref=VD-1'>Applicant v. State</a>"
                         "<li><a href='NoteView.aspx?ref=VD-2'>X v. Y</a></ul>";
  open(kResults);
  EXPECT_EQ(listed(), (std::vector<std::string>{"VD-1", "VD-2"}));
}

TEST_F(ResearchScript, ListsCasesWhoseNamesStandBesideWhatOpensThem) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  site.pages[kResults] = page;
  std::ofstream(page)
      << "<main><p>2 judgments found</p><table>"
         "<tr><td>Asha v. State<td>(2019) 4 SCC 1<td>3 March 2019<td><button>View</button> 12 pages"
         "<tr><td>Banu v. State<td>(2019) 4 SCC 2<td>3 March 2019<td><input type=submit value=View> 9 "
         "pages</table>"
         "<h3>Latest judgments</h3><p><a href='NoteView.aspx?ref=VD-9'>X v. Y</a>, (2018) 7 SCC 9";
  open(kResults);
  EXPECT_EQ(listed(), (std::vector<std::string>{"2019 4 scc 1", "2019 4 scc 2"}));
}

TEST_F(ResearchScript, KnowsACaseByItsIdAndNotByItsPlaceInTheList) {
  open(kResults);
  EXPECT_EQ(listed().size(), 3U);
  inSite(
      "document.querySelectorAll('h3 a').forEach((link, place) => { link.removeAttribute('href'); "
      "link.dataset.post = `ctl00$hits$ctl0${place}`; link.dataset.arg = `9f-${7 - place}`; "
      "link.setAttribute('role', 'button'); })");
  EXPECT_EQ(listed(), (std::vector<std::string>{"9f-7", "9f-6", "9f-5"}));
}

TEST_F(ResearchScript, TakesNoJudgementInPlaceOfTheListForAResult) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  site.pages[kResults] = page;
  std::ofstream(page) << "<main><p><a href='javascript:back()'>Back to List</a> <a "
                         "href='javascript:show()'>Open in New Window</a>"
                         "<div><p>(2019) 4 SCC 1<p>Asha v. State<p>Decided on: 3 March 2019</div>"
                         "<p>1. The goods had been stolen by one of the tenants.";
  open(kResults);
  hasten(20);
  EXPECT_EQ(ask("SCC_EXTRACT_RESULTS", {{"query", "stolen"}})["failure"],
            "Timed out waiting for SCC results.");
}

TEST_F(ResearchScript, FetchesNothingThatCostsAsksOrRemoves) {
  const TemporaryFolder folder;
  const auto page = folder.path() / "page";
  site.pages[kResults] = page;
  std::ofstream(page)
      << "<main><p>7 judgments found</p><table>"
         "<tr><th>Case<th>Citation<th>Date<th>Units"
         "<tr><td><a href='NoteView.aspx?n=1&page=501'>Applicant 1 v. State</a><td>(2019) 4 SCC 501<td>3 "
         "March 2019<td>0"
         "<tr><td><a href='NoteView.aspx?n=6'>Farid v. State</a><td>(2019) 4 SCC 6<td>3 March 2019<td>2"
         "<tr><td>Banu v. State<td>(2019) 4 SCC 2<td>3 March 2019<td><a href='Tool.aspx?remove=2'>Remove</a>"
         "<tr><td><a href='NoteView.aspx?n=3'>Chitra v. State</a> 1 credit<td>(2019) 4 SCC 3<td>3 March 2019"
         "<tr><td><a href='NoteView.aspx?n=4' title='Outside your plan: 1 unit'>Dev v. State</a><td>(2019) 4 "
         "SCC 4"
         "<td>3 March 2019<tr><td><a href='NoteView.aspx?n=5' onclick=\"return confirm('Use 1 unit?')\">Esha "
         "v. "
         "State</a><td>(2019) 4 SCC 5<td>3 March 2019<tr><td><a href='NoteView.aspx?n=7'>Gita v. State</a> "
         "†<td>(2019) 4 SCC 7<td>3 March 2019</table><p>† Outside your plan: 1 unit";
  open(kResults);
  inSite("confirm = () => false");
  hasten(10);
  site.asked.clear();
  ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}});
  EXPECT_EQ(site.asked, std::vector<std::string>{"/Members/NoteView.aspx?n=1&page=501"});
}

TEST_F(ResearchScript, LeavesWhatThePageAsksBeforeAJudgementToThePerson) {
  site.pages[kResults] = kSite + "results_pressed.html";
  const std::string dialog =
      "<div role=dialog hidden>Opening this judgment uses 1 credit. <button>Open</button></div>";
  for (const auto& [attribute, question, failure] : std::initializer_list<std::array<std::string, 3>>{
           {"", dialog, "SCC takes a payment or credits for these judgements, so none was opened."},
           {" onclick='return ask(this)'", "", "SCC showed none of the judgements that it lists."}}) {
    open(kResults);
    inSite("ask = () => false; document.querySelector('ol').outerHTML = " +
           Json("<ul><li><a href='NoteView.aspx?n=1&page=1'" + attribute +
                ">Asha v. State</a><p>(2019) 4 SCC 1</p><p>3 March 2019</p></ul>" + question)
               .dump() +
           "; document.querySelector('li a').addEventListener('click', (event) => event.preventDefault())");
    hasten(10);
    site.asked.clear();
    EXPECT_EQ(ask("SCC_EXTRACT_RESULTS", {{"query", "breach"}})["failure"], failure);
    EXPECT_EQ(site.asked, std::vector<std::string>{}) << question;
  }
}

TEST_F(ResearchScript, KeepsApartFromThePage) {
  open("/?show=inside");
  EXPECT_EQ(inSite("return typeof window.__velmorSCC + typeof window.webkit"), "undefinedundefined");
  // The page takes its name, and hides a question that nobody sees.
  inSite(
      "document.body.insertAdjacentHTML('beforeend', '<iframe name=__velmorSCC></iframe>"
      "<p hidden>You are already signed in on another computer. <button>Continue here</button></p>')");
  EXPECT_EQ(state(), "authenticated");
  inScript(researchScript());
  EXPECT_EQ(state(), "authenticated");
  open("/?show=pretender");
  EXPECT_EQ(leave("SCC_CLOSE_PREVIOUS_SESSION"), "{}authenticated") << "The page only pretended to leave.";
  EXPECT_EQ(ask("constructor")["failure"], "This script does not know the command constructor.");
}
