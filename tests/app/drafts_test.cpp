/*
 * Checks that a text typed into the question box outlives reloads, refused questions and a wiped
 * or failing store. The fixture plays the methods behind the page: the key for the drafts is kept
 * in `key`, and a question stays open until the test completes `answer`. Tests type, store, reload
 * and then wait for the box to show the expected text again.
 */
#include <gtest/gtest.h>

#include <optional>

#include "app/page_world.h"
#include "core/desktop_failure.h"

using namespace velmor;
using namespace velmor::test;

namespace {

const std::string kBox = R"(document.querySelector('[aria-label="Question to research"]'))";

/// What somebody types into the page, beside a program that keeps the key for it and takes questions.
class TypedText : public testing::Test {
 protected:
  TypedText() {
    world.serve("VelmorAuth", "getLocalSession",
                [](PageCall) -> Task<Json> { co_return {{"principal", {{"userId", "ada"}}}}; });
    world.serve("VelmorOffline", "getCachedResponse", [this](PageCall) -> Task<Json> {
      if (obstacle) throw *obstacle;
      co_return key ? Json{{"bodyBase64", *key}} : Json{{"missing", true}};
    });
    world.serve("VelmorOffline", "cacheResponse", [this](PageCall call) -> Task<Json> {
      key = call.options.at("bodyBase64");
      co_return Json::object();
    });
    world.serve("VelmorAutomation", "capabilities",
                [](PageCall) -> Task<Json> { co_return {{"automations", Json::array()}}; });
    // The question is noted before the wait, so `ask` can return while it is still open. A failed
    // `answer` throws here and reaches the page as the failure of its call.
    world.serve("VelmorAutomation", "start", [this](PageCall call) -> Task<Json> {
      questions.push_back(call.options.at("query"));
      co_await answer.wait();
      co_return {{"run", {{"id", questions.back()}, {"status", "queued"}, {"progress", Json::object()}}}};
    });
  }

  // Appends to the box. Setting a value by script fires no event, hence the explicit `input`. The
  // text lands in a single-quoted literal and must hold no apostrophe, backslash or line break.
  void type(const std::string& text) {
    world.run(kBox + ".value += '" + text + "'; " + kBox + ".dispatchEvent(new Event('input'))");
  }
  void ask() {
    answer = {};
    const auto before = questions.size();
    world.run("[...document.querySelectorAll('button')].find((each) => each.innerText === 'Ask').click()");
    runUntil([&] { return questions.size() > before; });
  }
  std::string typed() { return world.run("return " + kBox + ".value"); }
  void reads(const std::string& text) {
    runUntil([&] { return typed() == text; });
  }
  /// As when the program quits.
  void store() { await(world.page->prepareToQuit()); }
  // Waits for the old page to go first; it is still ready when the reload begins, so the second
  // wait alone could end at once.
  void reload() {
    webkit_web_view_reload(WEBKIT_WEB_VIEW(world.page->widget()));
    runUntil([this] { return !world.runtime.isReady(); });
    runUntil([this] { return world.runtime.isReady(); });
  }

  PageWorld world;
  std::optional<OfflineError> obstacle;
  std::optional<std::string> key;
  std::vector<std::string> questions;
  Completion<> answer;
};

}  // namespace

TEST_F(TypedText, StaysUntilItsQuestionIsTakenAndJoinsNoOther) {
  world.openPage();
  type("Is a deposit due?");
  ask();
  EXPECT_EQ(typed(), "");
  type("Can rent be raised?");
  store();
  reload();
  reads("Is a deposit due?\nCan rent be raised?");

  ask();
  type("Who repairs the roof?");
  answer.fail(DesktopFailure::manual("The service is busy."));
  reads("Is a deposit due?\nCan rent be raised?\nWho repairs the roof?");

  ask();
  type("Who pays?");
  answer.resolve();
  // The question has to be seen as taken before the text is stored, or the reload could bring it
  // back.
  runUntil([this] { return world.run("return document.querySelectorAll('.question').length") == "1"; });
  store();
  reload();
  reads("Who pays?");
}

/// As where the disk was full: nobody tells the page that it has refused something.
TEST_F(TypedText, IsStoredOnceMoreBeforeTheProgramQuits) {
  world.openPage();
  type("Is a deposit due?");
  store();
  // Empties the store behind the page's back. The text has not changed since, so the second
  // `store` must write it regardless.
  world.run("localStorage.clear()");
  store();
  reload();
  reads("Is a deposit due?");
}

/// The same, where the person signs out or opens another page, and leaves what they were at for that.
TEST_F(TypedText, IsStoredOnceMoreWhenTheyGoElsewhere) {
  world.openPage();
  type("Is a deposit due?");
  store();
  world.run("localStorage.clear(); document.querySelector('a').focus(); document.activeElement.blur()");
  runUntil([this] { return world.run("return localStorage.length") == "1"; });
  reload();
  reads("Is a deposit due?");
}

/// A folder that is out of reach for a moment must not cost all drafts.
TEST_F(TypedText, GetsANewKeyOnlyForADamagedOne) {
  // While the folder is locked no key may be written, since the one in it may still be good. A
  // corrupted one is replaced, though reading goes on failing here.
  obstacle = OfflineError::locked();
  world.openPage();
  type("a");
  store();
  EXPECT_FALSE(key);

  obstacle = OfflineError::corrupted();
  reload();
  type("b");
  store();
  EXPECT_TRUE(key);
  EXPECT_EQ(world.run("return localStorage.length"), "1");
}
