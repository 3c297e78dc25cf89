#include "desktop/web_sign_in.h"

#include <adwaita.h>
#include <gtest/gtest.h>

#include "desktop/browser_sign_in.h"
#include "desktop/web_sign_in_window.h"
#include "support/fake_clock.h"
#include "support/loop.h"
#include "support/sandbox.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kSignOutPage =
    "https://auth.velmor.test/"
    "logout?client_id=velmorlawdesktoptestclient&logout_uri=velmorlaw%3A%2F%2Fsignout";
constexpr auto kLoginPage = "https://auth.velmor.test/login";

class WebSignInTest : public testing::Test {
 protected:
  WebSignInTest() {
    adw_init();
    parent_ = Ref<GtkWindow>::keep(GTK_WINDOW(adw_window_new()));
    gtk_window_present(parent_.get());
  }
  ~WebSignInTest() override { gtk_window_destroy(parent_.get()); }

  static bool always(const std::string&) { return true; }
  Running<std::string> present(WebSignIn& sign_in, std::string url,
                               std::function<bool(const std::string&)> isAnswer = always) {
    return spawn([&sign_in, page = WebSignIn::Page{std::move(url), parent_, std::move(isAnswer)}]()
                     -> Task<std::string> { co_return co_await sign_in.present(page); });
  }
  static std::string end(const Running<std::string>& page) {
    return await([](auto running) -> Task<std::string> { co_return co_await running; }(page));
  }
  /// The window over the parent, if there is one.
  GtkWindow* sheet() const {
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (GList* item = windows.get(); item; item = item->next) {
      auto* window = GTK_WINDOW(item->data);
      if (gtk_window_get_transient_for(window) == parent_.get()) return window;
    }
    return nullptr;
  }

  /// The page in that window.
  WebKitWebView* view() const { return sheet() ? find(gtk_window_get_child(sheet())) : nullptr; }
  void run(const char* script) const {
    webkit_web_view_evaluate_javascript(view(), script, -1, nullptr, nullptr, nullptr, nullptr, nullptr);
  }

  Ref<GtkWindow> parent_;

 private:
  static WebKitWebView* find(GtkWidget* widget) {
    if (WEBKIT_IS_WEB_VIEW(widget)) return WEBKIT_WEB_VIEW(widget);
    for (auto* child = gtk_widget_get_first_child(widget); child;
         child = gtk_widget_get_next_sibling(child)) {
      if (auto* found = find(child)) return found;
    }
    return nullptr;
  }
};

class WebSignInWindowTest : public WebSignInTest {
 protected:
  Sandbox sandbox_;
  FakeClock clock_;
  WebSignInWindow window_{{.proxy = sandbox_.proxy,
                           .certificate = [this](const auto& host) { return sandbox_.certificate(host); }},
                          clock_};
};

}  // namespace

TEST_F(WebSignInWindowTest, EndsWithTheFirstAddressThatAnswersThePage) {
  EXPECT_EQ(end(present(window_, kSignOutPage)), "velmorlaw://signout");
  EXPECT_EQ(sheet(), nullptr);
}

TEST_F(WebSignInWindowTest, LeavesOtherAddressesAloneAndEndsWhenItIsClosed) {
  std::vector<std::string> asked;
  const auto page = present(window_, kLoginPage, [&](const std::string& address) {
    asked.push_back(address);
    return false;
  });
  runUntil([&] { return view() && g_strcmp0(webkit_web_view_get_title(view()), "Sign in") == 0; });
  run("location = 'velmorlaw://callback?state=other'");
  runUntil([&] { return !asked.empty(); });
  EXPECT_EQ(asked, std::vector<std::string>{"velmorlaw://callback?state=other"});
  gtk_window_close(sheet());
  EXPECT_THROW(end(page), WebSignInClosed);
  EXPECT_EQ(sheet(), nullptr);
}

TEST_F(WebSignInWindowTest, GoesAwayWithItsCallerAndWithItsParent) {
  auto page = present(window_, kLoginPage);
  runUntil([&] { return sheet() != nullptr; });
  page.cancel();
  EXPECT_THROW(end(page), Cancelled);
  EXPECT_EQ(sheet(), nullptr);

  page = present(window_, kLoginPage);
  runUntil([&] { return sheet() != nullptr; });
  gtk_window_destroy(parent_.get());
  EXPECT_THROW(end(page), WebSignInClosed);
}

TEST_F(WebSignInWindowTest, SaysWhenThePageIsOutOfReach) {
  EXPECT_THROW(end(present(window_, "https://nobody.test/")), WebSignInUnreachable);
  sandbox_.ask("POST", "/failures", {{"at", "CONNECT auth.velmor.test"}, {"drop", true}});
  EXPECT_THROW(end(present(window_, kLoginPage)), WebSignInUnreachable);

  sandbox_.ask("DELETE", "/failures");
  sandbox_.ask("POST", "/failures", {{"at", "*"}, {"silence", true}});
  const auto silent = present(window_, kLoginPage);
  runUntil([&] { return sheet() != nullptr; });
  runReady();
  clock_.turn(29s);
  runReady();
  EXPECT_FALSE(silent.ended());
  clock_.turn(1s);
  EXPECT_THROW(end(silent), WebSignInUnreachable);
}

TEST_F(WebSignInWindowTest, TrustsNoCertificateThatTheRouteDoesNotName) {
  WebSignInWindow strict({.proxy = sandbox_.proxy, .certificate = {}});
  EXPECT_THROW(end(present(strict, kLoginPage)), WebSignInUnreachable);
}

TEST_F(WebSignInTest, TheBrowsersAnswerComesBackAsAnOpenedAddress) {
  std::vector<std::string> opened;
  BrowserSignIn browser([&](const std::string& url) { opened.push_back(url); });
  EXPECT_FALSE(browser.deliver("velmorlaw://callback?state=mine"));

  const auto isMine = [](const std::string& address) { return address.ends_with("state=mine"); };
  const auto page = present(browser, kLoginPage, isMine);
  runUntil([&] { return !opened.empty(); });
  EXPECT_EQ(opened, std::vector<std::string>{kLoginPage});
  EXPECT_FALSE(browser.deliver("velmorlaw://callback?state=other"));
  EXPECT_TRUE(browser.deliver("velmorlaw://callback?state=mine"));
  EXPECT_FALSE(browser.deliver("velmorlaw://callback?state=mine"));
  EXPECT_EQ(end(page), "velmorlaw://callback?state=mine");

  const auto closed = present(browser, kLoginPage, isMine);
  runUntil([&] { return sheet() != nullptr; });
  gtk_window_close(sheet());
  EXPECT_THROW(end(closed), WebSignInClosed);
  EXPECT_FALSE(browser.deliver("velmorlaw://callback?state=mine"));
}
