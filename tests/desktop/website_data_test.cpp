#include "desktop/website_data.h"

#include <gtest/gtest.h>

#include <csignal>

#include "core/clock.h"
#include "desktop/web_view.h"
#include "platform/crypto.h"
#include "support/files_with.h"
#include "support/full_disk.h"
#include "support/in_page.h"
#include "support/played_web.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kPage = "https://site.test/";

class Data : public testing::Test {
 protected:
  Data() {
    gtk_init();
    web.pages[kPage] = {.body = "<title>page</title>",
                        .headers = {{"Set-Cookie", "person=here; Max-Age=1000; Secure"}}};
  }

  WebsiteData open() { return {preferences, folder.path() / "profiles", web.route}; }
  std::string run(WebKitNetworkSession* session, const std::string& script) {
    const auto view = makeWebView("network-session", session);
    webkit_web_view_load_uri(view.get(), kPage);
    runUntil([&] { return !webkit_web_view_is_loading(view.get()); });
    return inPage(GTK_WIDGET(view.get()), script);
  }
  /// The cookies with which the person comes to the site.
  std::string visit(WebsiteData& data, const std::string& ownerId) {
    EXPECT_EQ(run(data.of(ownerId).get(), "localStorage.last = 'visit'; return document.title"), "page");
    return web.cookies;
  }
  std::ptrdiff_t profiles() const {
    return std::distance(std::filesystem::directory_iterator(folder.path() / "profiles"), {});
  }

  TemporaryFolder folder;
  Preferences preferences{folder.path() / "preferences.json"};
  PlayedWeb web{"site.test"};
};

}  // namespace

TEST_F(Data, KeepsEachOwnersCookiesUntilTheyAreRemoved) {
  {
    auto data = open();
    EXPECT_EQ(visit(data, "ada"), "");
  }
  auto later = open();
  EXPECT_EQ(visit(later, "grace"), "");
  EXPECT_EQ(visit(later, "ada"), "person=here");
  EXPECT_FALSE(webkit_network_session_get_persistent_credential_storage_enabled(later.of("ada").get()));
  await(later.remove(sha256Hex("ada")));
  await(Clock::system().sleep(std::chrono::seconds(2)));
  EXPECT_EQ(profiles(), 1);
  EXPECT_EQ(visit(later, "grace"), "person=here");
  EXPECT_EQ(visit(later, "ada"), "");
}

/// With no room to read what pages have stored, the library would delete it.
TEST_F(Data, OutlivesAFullDisk) {
  signal(SIGXFSZ, SIG_IGN);  // Also for the library's process.
  auto data = open();
  const auto lastVisit = [&](bool isFull) {
    fillDisk(getpid(), isFull);
    const auto session = data.of("ada");
    fillDisk(getpid(), false);  // Pages are drawn in files, too.
    return run(session.get(), "return String(localStorage.last)");
  };
  // The person starts the program again, or only signs in again.
  for (const bool isStart : {true, false}) {
    {
      auto before = open();
      visit(isStart ? before : data, "ada");
      const std::string stored("v\0i\0s\0i\0t", 9);
      runUntil([&] { return !filesWith(stored, folder.path()).empty(); });
    }
    fillDisk(storingProcess(), true);
    EXPECT_EQ(lastVisit(true), "undefined");
    await(Clock::system().sleep(std::chrono::seconds(1)));  // It deletes after the page has closed.
    fillDisk(storingProcess(), false);
    EXPECT_EQ(lastVisit(false), "visit");
  }
}

TEST_F(Data, ForgetsWhatPreferencesNameNoMoreAndOldCaches) {
  preferences.set("app-profile.ada", "ADA");
  for (const auto* file : {"profiles/ADA/cookies", "profiles/ADA/cache/HSTS/hosts", "profiles/GRACE/cookies",
                           "profiles/ADA/cache/WebKitCache/Version 17/Blobs/page"}) {
    folder.write(file, "text");
  }
  removeForgottenPages(folder.path() / "profiles", open().profiles());
  runUntil([&] { return profiles() == 1; });
  EXPECT_EQ(filesWith("text", folder.path()).size(), 2U);
}
