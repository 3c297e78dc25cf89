#include <gtest/gtest.h>

#include "browser/scc_web_tab.h"
#include "browser/scc_workflows.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "desktop/web_route.h"
#include "platform/files.h"
#include "support/fake_key_store.h"
#include "support/loop.h"
#include "support/played_browser_window.h"
#include "support/played_tab.h"
#include "support/sandbox.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kPatience = 60s;

/// The workflows on the played research site, in real tabs.
class ResearchSite : public testing::Test {
 protected:
  ResearchSite() {
    gtk_init();
    visitAfresh();
    saveLogin("ada.lovelace");
  }
  ~ResearchSite() override { state.tabs.closeAll(); }

  /// As somebody whom the site does not know yet.
  void visitAfresh() {
    state.tabs.closeAll();
    session = Ref<WebKitNetworkSession>::adopt(webkit_network_session_new_ephemeral());
    WebRoute{.proxy = sandbox.proxy, .certificates = sandbox.certificates}.applyTo(session.get());
    const SCCTabHost host{.state = state, .mayBrowse = [] { return true; }, .openOutside = [](auto&) {}};
    const auto script = readFile(VELMOR_SOURCE "/web/native-automation/scc-adapter.js", 1 << 18);
    configuration = std::make_shared<SCCTabConfiguration>(host, session, std::string(textOf(script)));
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
    await(logins.save(SCCCredentials{username, password, closePreviousSession}, run.account));
  }

  template <class Work>
  static std::string outcomeOf(Work work) {
    try {
      return await(spawn(std::move(work)), kPatience);
    } catch (const Failure& failure) {
      return failure.text();
    }
  }
  std::string signIn() {
    return outcomeOf([this]() -> Task<std::string> {
      co_await site.signIn.prepareRun(run);
      site.signIn.releaseRun("run");
      co_return "signed in";
    });
  }

  Sandbox sandbox;
  TemporaryFolder transit;
  FakeKeyStore keys;
  MobileAccountCoordinator accounts{keys};
  SCCCredentialStore logins{keys, accounts};
  SCCBrowserState state;
  SCCPages pages{state, accounts, Clock::system()};
  PlayedBrowserWindow window;
  SCCWorkflows site{{{state, pages, window, Clock::system()}, logins, transit.path()}};
  Ref<WebKitNetworkSession> session;
  SCCWebTab::Configuration configuration;
  SCCRun run{activated(), "run"};
};

constexpr auto kVerify =
    "Complete SCC verification or resolve the active session in this browser, then retry.";

}  // namespace

TEST_F(ResearchSite, SignsInAsFarAsTheSiteAllows) {
  saveLogin("ada.lovelace", false, "old");
  EXPECT_EQ(signIn(), kVerify);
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
    EXPECT_FALSE(state.runID || state.autonomousHost);
  }

  visitAfresh();
  sandbox.ask("POST", "/research", {{"remembered", "grace.hopper"}});
  EXPECT_EQ(signIn(), "SCC remembers another account. Log out in SCC before retrying the saved login.");
  await(logins.remove(run.account));
  EXPECT_EQ(signIn(), "Sign in to SCC Online here, or save a login in Computer Use → Connections.");
}
