/*
 * Checks what the page gets from the program and where it may go, seen from scripts in the page
 * itself. Calls travel through the real bridge to a played `VelmorArtifacts.prime`, whose options
 * choose between an answer, three kinds of failure and a wait. Answers come back as text, so tests
 * compare the exact form that reaches the page. Further tests cover events, the size and order of
 * calls, loading anew and the end of a session.
 */
#include <gtest/gtest.h>

#include "app/page_world.h"
#include "core/desktop_failure.h"
#include "core/notifications.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class Page : public testing::Test {
 protected:
  /// Serves `VelmorArtifacts` and counts what reaches it.
  void SetUp() override {
    // `reached` goes up before the wait, which lets a test know that a call has arrived while its
    // answer is still held by `gate`.
    world.serve("VelmorArtifacts", "prime", [this](PageCall call) -> Task<Json> {
      ++reached;
      const auto kind = optionalText(call.options, "fail");
      if (kind == "coded") throw DesktopFailure::coded("PAGE_GONE", "The page is gone.");
      if (kind == "manual") throw DesktopFailure::manual("Zoë's “file” – is\nopen.");
      if (kind == "foreign") throw std::runtime_error("a secret detail");
      if (optionalFlag(call.options, "wait")) co_await gate.wait();
      co_return {{"method", call.method}, {"owner", call.account.ownerId}};
    });
    world.openPage();
  }

  PageWorld world;
  int reached = 0;
  Completion<> gate;
};

}  // namespace

TEST_F(Page, IsToldHowToStart) {
  const Json reply = parseJson(world.call("VelmorRuntime", "initialize"));
  std::vector<std::string> keys;
  // The complete set is compared, so a new key fails this as well as a missing one.
  for (const auto& [key, value] : reply.items()) keys.push_back(key);
  EXPECT_EQ(keys, (std::vector<std::string>{"appVersion", "capabilities", "cognito", "isActive", "platform",
                                            "safeArea", "version"}));
  EXPECT_EQ(reply["platform"], "macos");
}

// A coded failure arrives as an object that the page can read, the others as the text of an error.
// An exception of a foreign type is told in general words, so its own text stays out of the page.
// The last call passes null, where options have to be an object.
TEST_F(Page, GetsAnswersAndFailuresInTheirForm) {
  EXPECT_EQ(world.call("VelmorArtifacts", "prime"), R"({"method":"prime","owner":"ada"})");
  EXPECT_EQ(world.call("VelmorArtifacts", "prime", "{fail: 'coded'}"),
            R"({"__velmorNativeFailure":{"code":"PAGE_GONE","message":"The page is gone.","version":1}})");
  EXPECT_EQ(world.call("VelmorArtifacts", "prime", "{fail: 'manual'}"), "Error: Zoë's “file” – is\nopen.");
  EXPECT_EQ(world.call("VelmorArtifacts", "prime", "{fail: 'foreign'}"),
            "Error: The native operation could not complete.");
  EXPECT_EQ(world.call("VelmorFiles", "share"), "Error: This operation is unavailable in this app.");
  EXPECT_EQ(world.call("VelmorUpdates", "checkForUpdate"), "Error: Unauthorized native request");
  EXPECT_EQ(world.call("VelmorArtifacts", "prime", "null"), "Error: Unauthorized native request");
}

/// It tells them by their texts. One that differs would silently switch off what depends on it.
TEST_F(Page, KnowsSomeFailuresOfTheProgram) {
  const Json texts =
      parseJson(world.run("return JSON.stringify((await import('/assets/native.js')).failureTexts)"));
  EXPECT_EQ(texts, (Json{{"cancelled", DesktopFailure::cancelled().text()},
                         {"damaged", OfflineError::corrupted().text()},
                         {"notSaved", OfflineError::notFound().text()}}));
}

TEST_F(Page, HearsOfEvents) {
  // `window.heard` carries the promise from one script to the next. The listener has to be there
  // before the network changes, or the event would pass unheard.
  world.run(
      "window.heard = new Promise((done) => "
      "window.__velmorDesktop.addListener('Network', 'networkStatusChange', done))");
  world.network.set(false);
  EXPECT_EQ(world.run("return JSON.stringify(await window.heard)"), R"({"connected":false})");
}

TEST_F(Page, HearsOfTheDownloadsThatItMaySee) {
  world.run(
      "window.heard = new Promise((done) => "
      "window.__velmorDesktop.addListener('VelmorOffline', 'downloadProgress', done))");
  const auto download = [&](const char* kind, const char* id) {
    const auto account = world.accounts.requireAccount();
    await(world.vault.run([=](OfflineVault& vault) {
      const auto job = vault.enqueueJob({.kind = kind, .id = id}, "page", false, account);
      vault.updateJob(job.id, {.state = OfflineJob::State::downloading}, account);
    }));
  };
  // A promise keeps the first value it gets. The capture starts to download before the judgment,
  // so hearing "J1" shows that the event for the capture was withheld and not merely late.
  download("automationCapture", "5E1D0C3A-7B42-4F6E-9A18-2D3C4B5A6978");
  download("judgment", "J1");
  EXPECT_EQ(world.run("return (await window.heard).resource.id"), "J1");
}

TEST_F(Page, SendsOptionsOfUpTo24MiB) {
  const auto call = [&](int bytes) {
    // {"text":"…"} takes 11 bytes beside the text.
    return world.call("VelmorArtifacts", "prime", "{text: 'x'.repeat(" + std::to_string(bytes - 11) + ")}");
  };
  // 24 MiB are 24 × 1024 × 1024 = 25165824 bytes, counted over the whole JSON. The text of this
  // call thus has 25165813 characters and just fits; one more byte is refused.
  EXPECT_EQ(call(25165824), R"({"method":"prime","owner":"ada"})");
  EXPECT_EQ(call(25165825), "Error: Unauthorized native request");
}

TEST_F(Page, IsServedInTheOrderOfItsCalls) {
  std::vector<std::string> order;
  world.serve("VelmorContent", "fetchManifest", [&](PageCall call) -> Task<Json> {
    order.push_back(call.options.at("name"));
    co_return Json::object();
  });
  // Both calls are posted before either is awaited. The first brings 1 MiB, so the small one would
  // have the chance to overtake it if calls were served as they get ready.
  world.run(R"(
    const call = (name, text) => webkit.messageHandlers.velmorDesktop.postMessage(
      {plugin: "VelmorContent", method: "fetchManifest", options: {name, text}});
    await Promise.all([call("large", "x".repeat(1 << 20)), call("small", "")]);)");
  EXPECT_EQ(order, (std::vector<std::string>{"large", "small"}));
}

TEST_F(Page, ComesBackFromNowhere) {
  // The timeout lets this script return before the page that runs it is gone.
  world.run("setTimeout(() => { location = 'about:blank'; })");
  runUntil([&] { return !world.runtime.isReady(); });
  runUntil([&] { return world.runtime.isReady(); });
  EXPECT_EQ(world.run("return location.href"), "capacitor://localhost/ask");
}

TEST_F(Page, CanBeLeftWhileItHangs) {
  // A page that hangs cannot react when it is told to leave, so a sheet asks the person. Consent
  // replaces the page, which must not count as a crash.
  keepBusy(world.page->widget());
  world.page->open("/downloads");
  const SheetOver window(world.window());
  runUntil([&] { return window.sheet() != nullptr; });
  adw_message_dialog_response(ADW_MESSAGE_DIALOG(window.sheet()), "consent");
  runUntil([&] { return !world.runtime.isReady(); });
  runUntil([&] { return world.runtime.isReady(); });
  EXPECT_EQ(world.run("return location.href"), "capacitor://localhost/downloads");
  EXPECT_EQ(world.crashes, 0);
}

TEST_F(Page, StaysAsItIsForWhomeverGotThereMeanwhile) {
  // `pushState` changes the address without a load, so `open` finds the page already there.
  // Loading it again would lose `window.typed`.
  world.run("history.pushState(null, '', '/downloads'); window.typed = 'a letter'");
  world.page->open("/downloads");
  for (int answers = 0; answers < 5; ++answers) world.run("");  // Longer than it takes to begin a load.
  EXPECT_FALSE(webkit_web_view_is_loading(WEBKIT_WEB_VIEW(world.page->widget())));
  EXPECT_EQ(world.run("return window.typed"), "a letter");
}

TEST_F(Page, LeavesOnlyForAddressesThatAPersonFollows) {
  const auto open = [&](const std::string& url) {
    return world.call("VelmorRuntime", "openExternal", "{url: '" + url + "'}");
  };
  EXPECT_EQ(open("http://help.velmor.test/"), "Error: The request is invalid.");
  EXPECT_EQ(open("https://www.research-site.test/case"), R"({"opened":true})");
  EXPECT_EQ(world.research, std::vector<std::string>{"https://www.research-site.test/case"});
  EXPECT_EQ(open("mailto:help@velmor.test"), R"({"opened":true})");

  // A script may not send the page away, while a click on a link opens outside. The script's
  // attempt comes first, so it would stand in `outside` ahead of the link if it got through.
  world.run("location = 'https://script.test/'");
  world.run("Object.assign(document.createElement('a'), {href: 'https://help.velmor.test/'}).click()");
  runUntil([&] { return world.outside.size() == 2; });
  EXPECT_EQ(world.outside,
            (std::vector<std::string>{"mailto:help@velmor.test", "https://help.velmor.test/"}));
  EXPECT_EQ(world.run("return location.href"), "capacitor://localhost/ask");
}

TEST_F(Page, OfAnEndedSessionGetsNothing) {
  const auto loadFile = [&](const std::string& path) {
    return world.run(
        "return await new Promise((done) => "
        "document.head.append(Object.assign(document.createElement('link'), "
        "{rel: 'stylesheet', href: '" +
        path + "', onload: () => done('served'), onerror: () => done('refused')})))");
  };
  // This query differs from the one used at the end, so that the later request is not answered
  // from a cache.
  EXPECT_EQ(loadFile("/assets/style.css?1"), "served");
  world.run(
      "window.late = window.webkit.messageHandlers.velmorDesktop.postMessage("
      "{plugin: 'VelmorArtifacts', method: 'prime', options: {wait: true}}).catch(String)");
  runUntil([&] { return reached == 1; });
  // The owner stays the same and just the generation rises from 1 to 2; that is enough to void the
  // page. The waiting call has reached the program by then, and its finished answer is withheld.
  world.fence.update(2, "ada");
  gate.resolve();
  EXPECT_EQ(world.run("return await window.late"),
            "Error: The account changed while this operation was running.");
  EXPECT_EQ(world.call("VelmorArtifacts", "prime"), "Error: Unauthorized native request");
  EXPECT_EQ(loadFile("/assets/style.css?2"), "refused");
}
