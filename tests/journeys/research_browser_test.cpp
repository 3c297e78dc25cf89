#include <fstream>

#include "core/identifiers.h"
#include "core/text.h"
#include "journeys/journey.h"
#include "places.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "support/picture.h"
#include "support/web_sheet.h"
#include "support/widgets.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kTitle = "SCC Online — Computer Use";

/// Ada is signed in and works on the research site.
class ResearchBrowser : public Journey {
 protected:
  ResearchBrowser() {
    start();
    signIn("ada@example.test");
    reads("Signed in");
  }

  static GtkWindow* window() {
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (GList* item = windows.get(); item; item = item->next) {
      const char* title = gtk_window_get_title(GTK_WINDOW(item->data));
      if (title && std::string(title) == kTitle) return GTK_WINDOW(item->data);
    }
    return nullptr;
  }
  static GtkWidget* site() {
    return window() ? findWidget(GTK_WIDGET(window()), [](auto* each) { return WEBKIT_IS_WEB_VIEW(each); })
                    : nullptr;
  }
  static std::string onSite(const std::string& script) { return inPage(site(), script); }
  /// Waits for a page on which this script returns something.
  static void siteHas(const std::string& script) {
    try {
      runUntil([&] { return site() && onSite("return Boolean(" + script + ")") == "true"; });
    } catch (const std::runtime_error&) {
      throw std::runtime_error("the site does not have " + script + ", but:\n" +
                               onSite("return location.pathname + document.body.innerText.slice(0, 500)"));
    }
  }
  static void siteSays(const std::string& text) {
    siteHas("document.body?.innerText.includes('" + text + "')");
  }
  static void pressOnSite(const std::string& label) {
    const auto found =
        "[...document.querySelectorAll('nav a, main a, main button')].find((each) => each.innerText.trim() "
        "=== '" +
        label + "')";
    siteHas(found);
    onSite(found + ".click()");
  }
  /// On the site, as a person does.
  static void logIn() {
    siteSays("Password");
    onSite(R"js(
      const password = document.querySelector("input[type=password]");
      const name = password.form.querySelector("input[type=text], input:not([type])");
      name.value = "ada.lovelace";
      password.value = "Research-Pass-1";
      password.form.querySelector('button:not([type=button])').click();)js");
  }
  /// In the print view, the whole judgement.
  static void saveOnSite() {
    onSite("const all = document.querySelector('input[type=checkbox]'); if (!all.checked) all.click()");
    pressOnSite("Save");
  }

  void searchWithSavedLogin(const std::string& pdf);
  /// From now on the program runs a web build whose page script knows no more than any does.
  void updatePageScript() {
    const TemporaryFolder web;
    std::filesystem::copy(VELMOR_SOURCE "/web", web.path(), std::filesystem::copy_options::recursive);
    std::ofstream(web.path() / "native-automation/scc-adapter.js", std::ios::app)
        << std::ifstream(VELMOR_SOURCE "/tests/support/plain_page_script.js").rdbuf();
    sandbox.ask("POST", "/releases", {{"web", web.path().string()}});
    services().updates.cancelCheck();  // The next one would have to wait.
    const auto status = await(services().updates.checkForUpdate({}, false));
    EXPECT_EQ(status["state"], "staged") << status;
    restart();
    reads("Signed in");
  }
};

}  // namespace

TEST_F(ResearchBrowser, ServesAPersonAndForgetsThemWithTheirAccount) {
  sandbox.ask("POST", "/failures", {{"at", "CONNECT www.research-site.test"}, {"drop", true}});
  click("SCC Online");
  sees("SCC can't be reached. Check your internet connection, then press Reload.");
  sandbox.ask("DELETE", "/failures");
  press("Reload");
  siteSays("Password");
  press("Search");
  sees("Type your words or a citation above first.");
  type("Search SCC or enter a citation", "rent arrears");
  press("Search");
  sees("Sign in to SCC Online here, or save a login in Computer Use → Connections.");
  logIn();
  siteSays("Keyword search");
  sees("SCC is ready.");

  press("Save PDF");
  sees("Open a citation document before saving its PDF.");
  pressOnSite("Find by Citation");
  siteHas("document.querySelector('input[placeholder]')");
  onSite("document.querySelector('input[placeholder]').value = '(2002) 44 SCC 4'");
  pressOnSite("Find");
  siteSays("Headnotes");
  type("Search SCC or enter a citation", "what to look for next");
  press("Save PDF");
  siteSays("TruePrint");
  savePicture(window(), "research-browser");
  press("Find citation");
  sees(
      "Finish or cancel what SCC is doing before you start something else. Select the SCC PDF page range and "
      "click Save. The completed PDF will be saved securely.");
  saveOnSite();
  sees("PDF saved for offline reading");
  press("Saved SCC content");
  press("(2002) 44 SCC 4 · PDF");

  restart();
  reads("Signed in");
  click("SCC Online");
  siteSays("ada.lovelace");
  const auto profiles = data.path() / "program" / "profiles";
  const auto count = [&] { return std::distance(std::filesystem::directory_iterator(profiles), {}); };
  EXPECT_EQ(count(), 2);
  type("Search SCC or enter a citation", "what Ada looks for");
  await(services().auth.eraseAccount(services().accounts.requireAccount().ownerId));
  runUntil([&] { return !window() && count() == 0; });

  sandbox.ask("POST", "/users", {{"email", "bea@example.test"}, {"password", "secret"}, {"name", "Bea"}});
  signIn("bea@example.test", "secret");
  reads("Signed in");
  click("SCC Online");
  siteSays("Password");
  EXPECT_STREQ(gtk_editable_get_text(GTK_EDITABLE(named(GTK_WIDGET(window()), "scc-input"))), "");
}

void ResearchBrowser::searchWithSavedLogin(const std::string& pdf) {
  await(services().research.logins.save({"ada.lovelace", "Research-Pass-1"},
                                        services().accounts.requireAccount()));
  click("SCC Online");
  siteSays("Password");
  type("Search SCC or enter a citation", "(2002) 44 SCC 4");
  press("Find citation");
  sees("Looking up the SCC citation…");
  sees("Saved results for offline reading");
  siteSays("Headnotes");
  press("Save PDF");
  siteSays("TruePrint");
  saveOnSite();
  sees("PDF saved for offline reading");
  type("Search SCC or enter a citation", "(2021) 47 SCC J-12");
  press("Find citation");
  sees("SCC opened no judgement for this citation. See the page below.");
  type("Search SCC or enter a citation", "rent arrears");
  press("Search");
  sees("Searching SCC…");
  type("Search SCC or enter a citation", "eviction");
  press("Search");
  sees("“rent arrears”: Saved results for offline reading");
  type("Search SCC or enter a citation", "rent arrears");

  const auto apply = [this](const std::string& order) {
    press("Options & filters");
    flip("High Courts 121");
    choose(order);
    savePicture(SheetOver(Ref<GtkWindow>::keep(window())).sheet(), "research-options");
    press("Apply filters to current results");
  };
  const std::string order = "document.querySelector('main select').selectedOptions[0].text";
  apply("Latest first");
  siteSays("121 results");
  siteHas(order + " === 'Date: latest first'");
  sees("Filtered results saved for offline reading");
  apply("Relevance");
  siteSays("200 results");
  siteHas(order + " === 'Relevance'");
  press("Saved SCC content");
  press(pdf);
}

TEST_F(ResearchBrowser, SearchesWithTheSavedLogin) { searchWithSavedLogin("(2002) 44 SCC 4 · PDF"); }

TEST_F(ResearchBrowser, DoesTheSameWithThePageScriptOfAnotherWebBuild) {
  updatePageScript();
  searchWithSavedLogin("State of Punjab v. Usha Tambolkar | SCC Online · PDF");
}

TEST_F(ResearchBrowser, SearchesForWhatTheOptionsSay) {
  await(services().research.logins.save({"ada.lovelace", "Research-Pass-1"},
                                        services().accounts.requireAccount()));
  click("SCC Online");
  siteSays("Password");
  const auto isSaved = [this](const std::string& words = "", const std::string& how = "") {
    sees("Searching SCC…");
    sees(words + "Saved results for offline reading" + how);
  };
  type("Search SCC or enter a citation", "(bail AND custody");
  press("Search");
  sees("SCC can't read this search. See the page below.");
  type("Search SCC or enter a citation", "zeppelin OR eviction");
  press("Search");
  isSaved();
  press("Options & filters");
  press("Save options");
  press("Search");
  isSaved();
  siteSays("200 results");

  type("Search SCC or enter a citation", "zeppelin");
  press("Options & filters");
  type("Search within results", "Padma");
  press("Apply filters to current results");
  isSaved("“zeppelin OR eviction”: ", ", found with the options that you chose");
  siteSays("17 results");
  press("Reload");
  siteSays("200 results");
  press("Options & filters");
  press("Apply filters to current results");
  isSaved("“zeppelin OR eviction”: ", ", found with the options that you chose");
  siteSays("17 results");
  press("Save PDF");
  sees("Open the judgement full screen on SCC before saving its PDF.");
  press("Search");
  sees("Your search for “zeppelin” found no matching judgement with the options that you chose.");

  // What was searched for on the site itself isn't what the field says.
  pressOnSite("Keyword Search");
  siteSays("Search words");
  onSite(R"js(
    const [words] = document.querySelectorAll("main form input[type=radio]")[0].form.elements;
    words.value = "usufruct";
    words.form.requestSubmit();)js");
  siteSays("Apply filters");
  press("Options & filters");
  press("Apply filters to current results");
  sees("To search with these options, type your words above, then press Search.");
  press("Options & filters");
  type("Search within results", "");
  const std::string filter = "document.querySelector('main input[type=checkbox]:checked')";
  for (const auto& isThere : {filter, "!" + filter}) {
    flip("Delhi High Court 6");
    press("Apply filters to current results");
    siteHas(isThere);
    sees("“SCC results”: Filtered results saved for offline reading");
    press("Options & filters");
  }
  SheetOver(Ref<GtkWindow>::keep(window())).closeSheet();
  press("Saved SCC content");
  press("SCC results");
}

TEST_F(ResearchBrowser, SavesJudgementsInARow) {
  await(services().research.logins.save({"ada.lovelace", "Research-Pass-1"},
                                        services().accounts.requireAccount()));
  click("SCC Online");
  siteSays("Password");
  type("Search SCC or enter a citation", "(2002) 44 SCC 4");
  for (int saved = 0; saved < 8; ++saved) {
    press("Find citation");
    sees("Looking up the SCC citation…");
    sees("Saved results for offline reading");
    press("Save PDF");
    siteSays("TruePrint");
    saveOnSite();
    sees("PDF saved for offline reading");
  }
  pressOnSite("Save");
  sees("This file was not saved. To keep a judgement, press Save PDF above before you save it on the site.");

  const auto savesWhile = [this](const char* at, Json fails) {
    fails["at"] = at;
    sandbox.ask("POST", "/failures", fails);
    press("Save PDF");
  };
  sandbox.ask("POST", "/research", {{"pdf_by", "link"}});
  press("Reload");
  sees("SCC is ready.");
  savesWhile("*/Download.aspx*",
             {{"bytes", 2000}, {"sent", 1000}, {"headers", {{"Content-Type", "application/pdf"}}}});
  saveOnSite();
  sees("The download from SCC broke off. Please try again.");
  press("Close tab");
  savesWhile("*/Print.aspx*", {{"drop", true}});
  sees("SCC can't be reached. Check your internet connection, then press Reload.");
}

TEST_F(ResearchBrowser, LetsAQuestionGoOnAlsoIfThePersonTurnsAwayWhileSigningIn) {
  const auto account = services().accounts.requireAccount();
  await(services().research.logins.save({"grace.hopper", "Research-Pass-1"}, account));
  const auto id = asciiLowerCased(newUuid());
  await(services().runs.commands.start({{"submission_id", id}, {"query", "May he?"}, {"mode", "search"}},
                                       account));
  const auto waits = [&] {
    return services().runs.store.require(id).status() == SCCRunRecord::Status::needsConnection;
  };
  runUntil(waits);
  siteSays("one-time password");
  onSite("document.querySelector('[autocomplete=one-time-code]').value = '" +
         sandbox.codeFor("grace.hopper") + "'");
  onSite("document.querySelector('[autocomplete=one-time-code]').form.querySelector('button').click()");
  gtk_window_present(GTK_WINDOW(gtk_widget_get_root(page())));
  runUntil([&] { return !waits(); });
}
