#include <algorithm>
#include <map>
#include <random>
#include <set>

#include "app/research_world.h"
#include "core/identifiers.h"
#include "core/text.h"
#include "platform/sleep.h"
#include "research/scc_credential_store.h"
#include "support/question.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

/// A page that comes with a new session knows the runs of the old one.
Json asPageKnows(Json run) {
  run.erase("generation");
  return run;
}

/// Two questions wait for their turn, and things happen to the first.
class ResearchInterruptions : public ResearchWorld {
 protected:
  // The person

  /// Signs in somebody new, who asks two questions.
  void begin(const std::string& who) {
    (void)await(signIn(who));
    runOn();
    notify(SystemWillSleep{});
    runReady();
    person = who;
    stopped.clear();
    isUnsure = false;
    skipped.clear();
    first = ask();
    second = ask();
    waits = 0;
    story.clear();
    notify(SystemDidWake{});
  }
  std::string ask() {
    const auto id = asciiLowerCased(newUuid());
    questions[id] = question(id);
    await(runs.commands.start(questions[id], accounts->requireAccount()));
    clock.turn(1s);
    return id;
  }
  Task<Json> command(std::string what, OfflineAccount account) {
    Json options = {{"runId", first}};
    if (what == "cancel") co_return co_await runs.commands.cancel(options, account);
    if (what == "resume") {
      options = questions[first];
      options["resume"] = true;
      co_return co_await runs.commands.start(options, account);
    }
    options["queryId"] = shown[first]["progress"].value("queryId", "none");
    if (what == "pause") co_return co_await runs.commands.pauseRun(options, account);
    Json reply = co_await runs.commands.skipSearch(options, account);
    if (reply.at("skipped") == true) skipped.insert(options["queryId"]);
    co_return reply;
  }
  /// Gives a command, as the page does, and notes what the person may rely on from then on.
  void say(const std::string& what) {
    if (activeAccount().empty()) return;
    spawn([this, what, word = ++words_, account = accounts->requireAccount()]() -> Task<> {
      const auto done = co_await outcome(command(what, account));
      try {
        done.value();
      } catch (const DesktopFailure&) {
        co_return;  // It was refused, and the page said so.
      } catch (...) {
        isUnsure = true;
        co_return;
      }
      if (word < heard_ || what == "skip") co_return;
      heard_ = word;
      const bool goesOn = what == "resume" || status(first) == "completed";
      stopped = goesOn ? "" : what == "cancel" ? "cancelled" : "paused";
      if (what == "cancel") skipped.clear();
    });
  }
  /// All is well again, and the person does what only they can do.
  void recover() {
    diskIsFull = serviceIsSilent = siteIsBroken = siteWantsPerson = false;
    network.set(true);
    if (activeAccount().empty()) {
      signIn(person);
    } else {
      spawn([this, account = accounts->requireAccount()]() -> Task<> {
        co_await runs.resumeWaitingRuns(account);
        for (const auto& id : {first, second}) {
          if (!waitsForResume(id)) continue;
          Json options = questions[id];
          options["resume"] = true;
          co_await outcome(runs.commands.start(options, account));
        }
      });
    }
    notify(SystemDidWake{});
  }

  std::string errorOf(const std::string& id) { return shown[id].value("/error/code"_json_pointer, ""); }
  bool waitsForResume(const std::string& id) {
    return errorOf(id) == "storage_failed" || errorOf(id) == "searches_skipped";
  }
  bool rests(const std::string& id) {
    const SCCRunRecord* record = runs.store.find(id);
    return record != nullptr && !record->goesOn() && !record->isAutoPaused() && !record->owesService() &&
           record->status() != SCCRunRecord::Status::needsConnection && !waitsForResume(id);
  }
  /// On a busy machine, what seems to be quiet may only be slow.
  void recoverFully() {
    const auto end = std::chrono::steady_clock::now() + kPatience;
    do {
      recover();
      live();
      clock.turn(10min);
      live();
    } while (!(rests(first) && rests(second)) && std::chrono::steady_clock::now() < end);
  }

  void happen(const std::string& what) override { happenings.at(what)(); }
  void searchBegins(const std::string& query) override {
    const auto id = query.substr(0, 36);
    if (id == first && !isUnsure) EXPECT_EQ(stopped, "") << "but searches again";
    EXPECT_GT(std::stoul(query.substr(37)), saved[id]) << "was searched and saved before";
    EXPECT_FALSE(skipped.contains(query));
  }
  void pageHears(const Json& run) override {
    const auto id = run.at("id").get<std::string>();
    shown[id] = asPageKnows(run);
    if (errorOf(id) == "searches_skipped") {
      EXPECT_EQ(run.at("progress").at("completedQueries"), 0) << "but each search finds something";
      // Once resumed, it begins anew.
      saved[id] = 0;
      std::erase_if(skipped, [&](const std::string& query) { return query.starts_with(id); });
    }
    // One that has stopped is shown as it is, also on a full disk.
    if (runs.store.hasUnsaved()) return;
    saved[id] = std::max(saved[id], run.at("progress").at("completedQueries").get<std::size_t>());
  }

  std::string status(const std::string& id) { return runs.store.require(id).summary().at("status"); }
  bool waitsForNobody(const std::string& id) {
    const SCCRunRecord* record = runs.store.find(id);
    return record != nullptr && record->status() == SCCRunRecord::Status::needsConnection && !siteWantsPerson;
  }

  /// What page, vault and service know of a run at rest.
  void expectEnd(const std::string& id, const std::string& wanted) {
    const auto account = accounts->requireAccount();
    const auto listed = [&] {
      return asPageKnows(await(runs.commands.getRun({{"runId", id}}, account)).at("run"));
    };
    const Json run = listed();
    EXPECT_EQ(run.at("status"), wanted);
    EXPECT_EQ(run, shown[id]);
    runs.store.reset();
    EXPECT_EQ(run, listed());

    const auto& record = runs.store.require(id);
    std::vector<std::string> found;
    for (std::size_t i = 0; i < record.results().size(); ++i) {
      const Json& result = *record.results()[i];
      const auto query = id + "q" + std::to_string(i + 1);
      EXPECT_EQ(result.at("queryId"), query);
      if (!result.contains("skipped")) found.push_back(query);
    }
    for (const auto& query : skipped) EXPECT_FALSE(std::ranges::count(found, query));
    EXPECT_FALSE(record.owesService());
    EXPECT_EQ(run.at("syncStatus"), "synced");

    const auto& believed = known[id].state;
    if (wanted == "completed") {
      EXPECT_EQ(record.results().size(), kSearches);
      EXPECT_EQ(believed, found.size() == kSearches ? "complete" : "partial");
    }
    if (wanted == "cancelled") {
      EXPECT_TRUE(believed == "partial" || believed.starts_with("failed") ||
                  (believed == "unknown" && record.queries().empty()))
          << believed;
    }
    if (wanted == "paused")
      EXPECT_TRUE(believed != "complete" && !believed.starts_with("failed")) << believed;
    if (wanted == "completed" || believed == "partial") {
      const Json findings = await(captures.readCapture({.kind = "automationCapture", .id = id}, account));
      EXPECT_EQ(findings.at("sources").size(), found.size());
      EXPECT_EQ(run.at("sourceCount"), found.size());
      EXPECT_EQ(reports[id].at("source_count"), found.size());
      EXPECT_EQ(reports[id].at("completed_queries"), found.size());
    }
    EXPECT_FALSE(browser.bound);
    EXPECT_FALSE(browser.overlapped);
  }

  const std::map<std::string, std::function<void()>> happenings = {
      {"cancel", [this] { say("cancel"); }},
      {"pause", [this] { say("pause"); }},
      {"skip", [this] { say("skip"); }},
      {"resume", [this] { say("resume"); }},
      {"sleep", [] { notify(SystemWillSleep{}); }},
      {"sleep that nobody announced",
       [this] {
         clock.turn(8h);
         notify(SystemDidWake{});
       }},
      {"no network", [this] { network.set(false); }},
      {"sign-out",
       [this] {
         if (!activeAccount().empty()) signOut();
       }},
      {"full disk", [this] { diskIsFull = true; }},
      {"silent service", [this] { serviceIsSilent = true; }},
      {"broken site", [this] { siteIsBroken = true; }},
      {"site wants the person", [this] { siteWantsPerson = true; }},
      {"new login",
       [this] {
         siteWantsPerson = false;
         notify(SCCCredentialsChanged{.isSaved = true});
       }},
      {"time passes", [this] { clock.turnAwake(2min); }},
      {"all is well", [this] { recover(); }},
  };

  std::string person, first, second;
  std::map<std::string, Json> questions;
  /// What the person made of the first question, if they were told that it is done.
  std::string stopped;
  std::set<std::string> skipped;
  /// They were told that it could not be saved, so either is right.
  bool isUnsure = false;
  int words_ = 0, heard_ = 0;
  /// The runs as the page heard of them last, and how many of their searches had been saved.
  std::map<std::string, Json> shown;
  std::map<std::string, std::size_t> saved;
};

int number(const char* name, int otherwise) {
  const char* asked = std::getenv(name);
  return asked ? std::atoi(asked) : otherwise;
}

}  // namespace

TEST_F(ResearchInterruptions, EndWithALoginForTheSite) {
  siteWantsPerson = true;
  begin("reader");
  for (const bool isForgotten : {false, true}) {
    if (isForgotten) notify(SCCCredentialsChanged{.isSaved = false});
    live();
    EXPECT_EQ(status(first), "needs_connection");
    EXPECT_EQ(status(second), "queued");
  }
  happen("new login");
  live();
  expectEnd(first, "completed");
  expectEnd(second, "completed");
}

/// Its pages have lost their connections. The sleep was not announced, or the window got the focus once more
/// after it was.
TEST_F(ResearchInterruptions, BeginASearchAnewThatASleepBroke) {
  bool isBroken = false;
  int broken = 0;
  browser.beforeStep = [&, before = browser.beforeStep](std::string step) -> Task<> {
    co_await before(step);
    if (!isBroken || step != "extract") co_return;
    ++broken;
    co_await Completion<>().wait();
  };
  for (const bool isAnnounced : {false, true}) {
    isBroken = true;
    broken = 0;
    begin(isAnnounced ? "reader" : "writer");
    runUntil([&] { return broken == 1; });
    if (isAnnounced) {
      notify(SystemWillSleep{});
      runReady();
      lifecycle.requestRefresh();
      runUntil([&] { return broken == 2; });
    }
    clock.turn(8h);
    isBroken = false;
    notify(SystemDidWake{});
    live();
    for (const auto& id : {first, second}) {
      expectEnd(id, "completed");
      EXPECT_EQ(reports[id].at("source_count"), kSearches);
    }
  }
}

/// Each round takes the next wait of a run for the first interruption, and any later one for the second. For
/// thousands of them, past the time limit of ctest, or to repeat one that failed:
/// VELMOR_INTERRUPTIONS=2000 VELMOR_SEED=1 build/test/tests/app-tests
/// --gtest_filter='ResearchInterruptions.*'
TEST_F(ResearchInterruptions, LeavePageRecordAndServiceAgreed) {
  const int rounds = number("VELMOR_INTERRUPTIONS", 8);
  const int seed = number("VELMOR_SEED", static_cast<int>(std::time(nullptr) % 1'000'000'000));
  begin("reader");
  runUntil([this] { return rests(first) && rests(second); });
  live();
  expectEnd(first, "completed");
  expectEnd(second, "completed");
  const int longest = waits / 2;  // Of one run.

  for (int round = seed; round < seed + rounds; ++round) {
    std::mt19937 random(round);
    const auto any = [&] { return std::next(happenings.begin(), random() % happenings.size())->first; };
    const int wait = round % longest + 1;
    begin("reader-" + std::to_string(round));
    plan = {{wait, any()}, {wait + static_cast<int>(random() % longest), any()}};
    live();
    EXPECT_FALSE(waitsForNobody(first) || waitsForNobody(second));
    recoverFully();
    if (isUnsure && (status(first) == "cancelled" || status(first) == "paused")) stopped = status(first);
    EXPECT_NO_THROW(expectEnd(first, stopped.empty() ? "completed" : stopped));
    EXPECT_NO_THROW(expectEnd(second, "completed"));
    if (!stopped.empty()) {
      say("resume");
      runUntil([this] { return status(first) == "completed" && rests(first); });
      live();
      EXPECT_NO_THROW(expectEnd(first, "completed"));
    }
    ASSERT_FALSE(HasFailure()) << "VELMOR_SEED=" << round << story;
  }
}
