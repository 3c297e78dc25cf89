#include "desktop/web_sign_in.h"

#include <gtest/gtest.h>

#include "desktop/browser_sign_in.h"
#include "desktop/web_sign_in_window.h"
#include "support/played_clock.h"
#include "support/sandbox.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kSignOutPage =
    "https://auth.velmor.test/"
    "logout?client_id=velmorlawdesktoptestclient&logout_uri=velmorlaw%3A%2F%2Fsignout";
constexpr auto kLoginPage = "https://auth.velmor.test/login";
const WebSignIn::SignOut kSignOut{.url = kSignOutPage, .end = "velmorlaw://signout"};

class WebSignInTest : public testing::Test {
 protected:
  static bool always(const std::string&) { return true; }
  static bool isMine(const std::string& address) { return address.ends_with("state=mine"); }
  static Running<std::string> present(WebSignIn& sign_in, WebSignIn::Page page) {
    return spawn([&sign_in, page]() -> Task<std::string> { co_return co_await sign_in.present(page); });
  }
  Running<std::string> present(WebSignIn& sign_in, std::string url,
                               std::function<bool(const std::string&)> isAnswer = always) {
    return present(sign_in,
                   {.url = std::move(url), .parent = parent_.window(), .isAnswer = std::move(isAnswer)});
  }
  /// A page that remembers who signs in on it.
  Running<std::string> presentLogin(WebSignIn& sign_in) {
    return present(sign_in,
                   {.url = kLoginPage, .parent = parent_.window(), .isAnswer = isMine, .signOut = kSignOut});
  }
  void giveUp(const Running<std::string>& page) const {
    parent_.pressEscape();
    EXPECT_THROW(end(page), WebSignInClosed);
  }
  static std::string end(const Running<std::string>& page) {
    return await([](auto running) -> Task<std::string> { co_return co_await running; }(page));
  }

  const TemporaryFolder home_;
  // Before the desktop's libraries look for it.
  const int moved_ = setenv("HOME", home_.path().c_str(), 1);
  Preferences preferences_{home_.path() / "preferences.json"};
  ParentWindow parent_;
};

class WebSignInWindowTest : public WebSignInTest {
 protected:
  Sandbox sandbox_;
  PlayedClock clock_;
  WebSignInWindow window_{{.proxy = sandbox_.proxy, .certificates = sandbox_.certificates}, clock_};
};

}  // namespace

TEST_F(WebSignInWindowTest, EndsWithTheFirstAddressThatAnswersThePage) {
  EXPECT_EQ(end(present(window_, kSignOutPage)), "velmorlaw://signout");
  EXPECT_EQ(parent_.sheet(), nullptr);
}

TEST_F(WebSignInWindowTest, LeavesOtherAddressesAloneAndEndsWhenItIsClosed) {
  std::vector<std::string> asked;
  const auto page = present(window_, kLoginPage, [&](const std::string& address) {
    asked.push_back(address);
    return false;
  });
  parent_.runInPage("Sign in", "location = 'velmorlaw://callback?state=other'");
  runUntil([&] { return !asked.empty(); });
  EXPECT_EQ(asked, std::vector<std::string>{"velmorlaw://callback?state=other"});
  parent_.closeSheet();
  EXPECT_THROW(end(page), WebSignInClosed);
  EXPECT_EQ(parent_.sheet(), nullptr);
}

TEST_F(WebSignInWindowTest, LetsNoPageSpeak) {
  const auto page = present(window_, kLoginPage);
  parent_.runInPage("Sign in", "location = 'velmorlaw://' + typeof speechSynthesis");
  EXPECT_EQ(end(page), "velmorlaw://undefined");
}

TEST_F(WebSignInWindowTest, SavesNoFileForThePage) {
  const auto page = present(window_, kLoginPage);
  parent_.runInPage("Sign in", R"(
    const link = document.createElement('a');
    link.download = 'unwanted.txt';
    link.href = URL.createObjectURL(new Blob(['text']));
    link.click();
    setTimeout(() => { location = 'velmorlaw://callback'; }, 500);)");
  end(page);
  EXPECT_FALSE(std::filesystem::exists(home_.path() / "unwanted.txt"));
}

TEST_F(WebSignInWindowTest, GoesAwayWithItsCallerAndWithItsParent) {
  auto page = present(window_, kLoginPage);
  runUntil([&] { return parent_.sheet() != nullptr; });
  page.cancel();
  EXPECT_THROW(end(page), Cancelled);
  EXPECT_EQ(parent_.sheet(), nullptr);

  page = present(window_, kLoginPage);
  runUntil([&] { return parent_.sheet() != nullptr; });
  parent_.close();
  EXPECT_THROW(end(page), WebSignInClosed);
}

TEST_F(WebSignInWindowTest, SaysWhenThePageIsOutOfReach) {
  EXPECT_THROW(end(present(window_, "https://nobody.test/")), WebSignInUnreachable);
  sandbox_.ask("POST", "/failures", {{"at", "CONNECT auth.velmor.test"}, {"drop", true}});
  EXPECT_THROW(end(present(window_, kLoginPage)), WebSignInUnreachable);

  sandbox_.ask("DELETE", "/failures");
  sandbox_.ask("POST", "/failures", {{"at", "*"}, {"silence", true}});
  const auto silent = present(window_, kLoginPage);
  runUntil([&] { return parent_.sheet() != nullptr; });
  clock_.turn(29s);
  runReady();
  EXPECT_FALSE(silent.ended());
  clock_.turn(1s);
  EXPECT_THROW(end(silent), WebSignInUnreachable);
}

TEST_F(WebSignInWindowTest, TrustsNoCertificateThatTheRouteDoesNotName) {
  WebSignInWindow strict({.proxy = sandbox_.proxy, .certificates = {}});
  EXPECT_THROW(end(present(strict, kLoginPage)), WebSignInUnreachable);
}

TEST_F(WebSignInTest, TheBrowsersAnswerComesBackAsAnOpenedAddress) {
  std::vector<std::string> opened;
  bool hasBrowser = true;
  const NetworkState connection;
  BrowserSignIn browser(connection, preferences_, [&](const std::string& url) {
    opened.push_back(url);
    return hasBrowser;
  });
  EXPECT_FALSE(browser.deliver("velmorlaw://callback?state=mine"));

  const auto page = present(browser, kLoginPage, isMine);
  runUntil([&] { return !opened.empty(); });
  EXPECT_EQ(opened, std::vector<std::string>{kLoginPage});
  EXPECT_FALSE(browser.deliver("velmorlaw://callback?state=other"));
  EXPECT_TRUE(browser.deliver("velmorlaw://callback?state=mine"));
  EXPECT_FALSE(browser.deliver("velmorlaw://callback?state=mine"));
  EXPECT_EQ(end(page), "velmorlaw://callback?state=mine");

  const auto closed = present(browser, kLoginPage, isMine);
  parent_.pressEscape();
  EXPECT_THROW(end(closed), WebSignInClosed);
  EXPECT_FALSE(browser.deliver("velmorlaw://callback?state=mine"));

  hasBrowser = false;
  EXPECT_THROW(end(present(browser, kLoginPage, isMine)), std::runtime_error);
}

TEST_F(WebSignInTest, TheBrowserForgetsTheFormerPersonBeforeItMeetsTheNext) {
  using Pages = std::vector<std::string>;
  Pages opened;
  NetworkState connection;
  BrowserSignIn browser(connection, preferences_, [&](const std::string& url) {
    opened.push_back(url);
    return true;
  });
  browser.signOut(kSignOut);
  giveUp(presentLogin(browser));
  EXPECT_EQ(opened, Pages{kLoginPage});
  for (const bool connected : {true, false}) {
    opened.clear();
    connection.set(connected);
    browser.signOut(kSignOut);
    EXPECT_EQ(opened.size(), connected ? 1 : 0);
    if (!connected) EXPECT_THROW(end(presentLogin(browser)), WebSignInUnreachable);
    connection.set(true);
    // Nobody must wait for the browser without a way out.
    giveUp(presentLogin(browser));
    const auto page = presentLogin(browser);
    runReady();
    EXPECT_EQ(opened, Pages{kSignOutPage});
    EXPECT_FALSE(browser.deliver("velmorlaw://signout"));  // The person stays there for the next page.
    runUntil([&] { return opened == Pages{kSignOutPage, kLoginPage}; });
    giveUp(page);
  }
}

TEST_F(WebSignInTest, TheBrowserForgetsThemAlsoAfterTheProgramHasEnded) {
  using Pages = std::vector<std::string>;
  Pages opened;
  const NetworkState connection;
  std::optional<BrowserSignIn> browser;
  const auto launch = [&] {
    browser.emplace(connection, preferences_, [&](const std::string& url) {
      opened.push_back(url);
      return true;
    });
  };
  launch();
  giveUp(presentLogin(*browser));
  for (const auto& expected : {Pages{kSignOutPage, kLoginPage}, Pages{kLoginPage}}) {
    launch();
    opened.clear();
    browser->deliver("velmorlaw://signout");  // Of an earlier one, or of anybody who writes it.
    const auto page = presentLogin(*browser);
    runReady();
    EXPECT_EQ(opened, Pages{expected.front()});
    browser->deliver("velmorlaw://signout");
    runReady();
    EXPECT_EQ(opened, expected);
    giveUp(page);
    browser->signOut(kSignOut);
  }
}
