/*
 * Takes research, downloads and a web update through sleep, travel, a wrong date and broken
 * networks, on a clock that the tests turn by hand. `beginWork` starts the three, `sleep` sends
 * the system's notices around the journey, and `pass` turns the clock and lets the work settle.
 * `isWorkDone` then tells whether the three have finished without being started again. Changes to
 * jobs, runs and updates are counted in `changes_`, by which `pass` knows that nothing moves any
 * more.
 */
#include "app/desktop_lifecycle.h"
#include "app/interrupted_work.h"
#include "app/research_lifecycle.h"
#include "core/build_settings.h"
#include "core/identifiers.h"
#include "core/record_json.h"
#include "core/text.h"
#include "offline/offline_journey.h"
#include "platform/files.h"
#include "platform/sleep.h"
#include "runs/computer_use_api.h"
#include "runs/played_run_browser.h"
#include "support/question.h"
#include "updates/desktop_update_installation.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

/// All of the program that works by itself, on a laptop that sleeps and travels. Only the pages of the
/// research site are played: a step there takes a second, and needs the site.
class LaptopDay : public OfflineJourney {
 protected:
  // Steps in the browser first need the network and then a second of the turned clock, so they
  // fail with the one and stand still without the other.
  LaptopDay() : OfflineJourney(Time::turned) {
    browser.beforeStep = [this](std::string) -> Task<> {
      co_await network.send({.url = "https://" + std::string(build::kResearchHost) + "/"}, 1 << 20);
      co_await clock.sleep(1s);
    };
    web.write("native-automation/scc-adapter.js", "// Nothing to do.");
    updates.launchURL(resource("Web"), "7");
    runtime->setReady(true);
    lifecycle.start();
  }
  // Stops the work and waits for it to end within this body, because the members that it refers to
  // are destroyed right after.
  ~LaptopDay() override {
    updates.setNetworkAvailable(false);
    updates.cancelCheck();
    runs.suspension.suspendAndReset();
    cancelSessionWork();
    await(lastingWork());
    runReady();
  }

  /// The person asks a question and saves a case of 50 documents, and a new web build appears.
  void beginWork() {
    setDate(0h);
    asked = asciiLowerCased(newUuid());
    await(runs.commands.start(question(asked), account()));
    // A test may come here repeatedly with the same case. Groups of the round before go first, so
    // that saving it creates new jobs.
    for (const auto& group : status().groups) await(offline.removeGroup(group.id, account()));
    // Holds the documents back, so that none completes before the loop below has counted 50 open
    // ones.
    fail("*/content-manifests", {{"held", true}});
    await(offline.saveGroup({.kind = "caseIndex", .id = "C-2026-50"}, account()));
    const auto searches = browser.searched.size();
    while (browser.searched.size() == searches || unsaved() < 50) pass(1s);

    beginUpdate();
    runUntil([this] { return updated() == "downloading"; });
  }
  // `asked` is new in each `beginWork`, which makes its web build differ from the one before. The
  // check is spawned and not awaited, so the caller can watch its states.
  void beginUpdate() {
    web.write("index.html", "<!doctype html>" + asked);
    sandbox.ask("POST", "/releases", {{"web", web.path().string()}});
    updates.cancelCheck();
    spawn([this]() -> Task<> { co_await updates.checkForUpdate({}, true); });
  }
  std::ptrdiff_t unsaved() {
    return std::ranges::count_if(status().jobs, [](const OfflineJob& job) {
      return job.state != OfflineJob::State::complete && job.state != OfflineJob::State::cancelled;
    });
  }
  bool isAnswered() { return runs.store.require(asked).summary().at("status") == "completed"; }
  bool isWorkDone() { return isAnswered() && unsaved() == 0 && updated() == "staged"; }
  /// Wakes up elsewhere, long after the session has expired.
  void sleep(const std::function<void()>& travel) {
    // Work gets to react to the notice before the network changes. The date is set again after 8
    // hours have been turned, or the clock would stay that far ahead of the real one; an error
    // that `travel` chose is kept.
    notify(SystemWillSleep{});
    runReady();
    travel();
    clock.turn(8h);
    setDate(wrongBy_);
    notify(ConnectionsInDoubt{});
    notify(SystemDidWake{});
  }
  void setDate(std::chrono::minutes wrongBy) {
    wrongBy_ = wrongBy;
    clock.setWrong(Clock::system().date() - clock.date() + wrongBy);
  }

  /// What needs no more time happens meanwhile, unless the sandbox answers so often without any change. It
  /// takes longer for that, too, on a busy machine.
  void pass(std::chrono::seconds time, int answers = 15) {
    clock.turn(time);
    // Ends after `answers` rounds in a row without a change, each with a request to the sandbox
    // and 20 ms of real time: at least 300 ms for 15. A change sets `quiet` to 0 and the loop's
    // own step makes it 1, so 14 further quiet rounds must follow.
    for (int quiet = 0, before = changes_; quiet < answers; ++quiet) {
      sandbox.ask("GET", "/health");
      await(Clock::system().sleep(20ms));
      if (std::exchange(before, changes_) != changes_) quiet = 0;
    }
  }

  std::string updated() { return updates.status().at("state"); }

  PlayedRunBrowser browser;
  SCCCaptureStore captures{{.vault = vault, .accounts = *accounts, .transitFolder = transit}};
  ComputerUseAPI service_{
      {.http = network,
       .accounts = *accounts,
       .network = connection,
       .idToken = [this](bool renew) -> Task<std::string> { co_return co_await service->idToken(renew); }}};
  RunServices runs{{.vault = vault,
                    .captures = captures,
                    .browser = browser,
                    .accounts = *accounts,
                    .fence = fence,
                    .network = connection,
                    .clock = clock},
                   service_};
  ResearchLifecycle research{runs, browser};

  const UpdateConfiguration configuration = fromJson<UpdateConfiguration>(
      parseJson(textOf(readFile(sandbox.folder() / "sandbox.json", 1 << 20))).at("updates"));
  TemporaryFolder web;
  UpdateKeychain keychain{keys};
  DesktopUpdateInstallation installation{keychain};
  UpdateRemovalContextStore removalContexts;
  UpdateHTTP updateService{
      configuration,
      {.installation = installation,
       .transport = transport,
       .removalContexts = removalContexts,
       .authorization = [this]() -> Task<UpdateAuthorization> { co_return co_await authorization(false); },
       .refreshAuthorization = [this]() -> Task<UpdateAuthorization> {
         co_return co_await authorization(true);
       },
       .confirmedRevocation = [](std::int64_t) -> Task<> { co_return; },
       .clock = clock}};
  UpdateLedger ledger{folder.path() / "updates", keychain, clock};
  NativeUpdates updates{"missing", NativeUpdates::Delivery{.configuration = configuration,
                                                           .http = updateService,
                                                           .ledger = ledger,
                                                           .installation = installation,
                                                           .removalContexts = removalContexts,
                                                           .keychain = keychain,
                                                           .unlockKeyring = []() -> Task<> { co_return; },
                                                           .fence = fence,
                                                           .runtime = *runtime,
                                                           .clock = clock}};
  DesktopLifecycle lifecycle{
      {.auth = *service,
       .updates = updates,
       .network = connection,
       .refreshContent = [this]() -> Task<> { co_await resumeInterruptedWork(runs, offline, *accounts); },
       .clock = clock}};
  std::string asked;

 private:
  // Without a principal or a token this gives empty texts rather than a failure.
  Task<UpdateAuthorization> authorization(bool forceRefresh) {
    const auto session = co_await service->getSession(forceRefresh);
    co_return {.ownerId = session.principal ? session.principal->userId : "",
               .generation = session.generation,
               .idToken = session.idToken.value_or("")};
  }

  std::chrono::minutes wrongBy_{};
  // Declared before the observers that count into it, so it is destroyed after them.
  int changes_ = 0;
  Observer jobs_ = observe<OfflineJobChanged>([this](const auto&) { ++changes_; });
  Observer runs_ = observe<SCCRunChanged>([this](const auto&) { ++changes_; });
  Observer updates_ = observe<UpdateStatusChanged>([this](const auto&) { ++changes_; });
};

}  // namespace

TEST_F(LaptopDay, TakesUpResearchWhileTheServiceOwesAListOfSubscriptions) {
  beginWork();
  // The catalogue stays silent from the journey on. The loop stops at 50 seconds, before that
  // request is given up, so the answer must not depend on it.
  sleep([this] { fail("*/offline-catalog", {{"silence", true}}); });
  // The list is given up after a minute.
  for (int seconds = 0; seconds < 50 && !isAnswered(); ++seconds) pass(1s);
  EXPECT_TRUE(isAnswered());
}

/// Secure connections forgive a clock that is fast by minutes, but not what expires soon.
TEST_F(LaptopDay, UpdatesOnceTheDateIsRight) {
  // With a date 20 minutes ahead the update is refused as `invalidAttestation`. The test starts no
  // other check once the date is right; the program must do so by itself within 60 turned seconds.
  setDate(20min);
  beginUpdate();
  runUntil([this] { return updates.status().value("reason", "") == "invalidAttestation"; });
  setDate(0h);
  for (int seconds = 0; seconds < 60 && updated() != "staged"; ++seconds) pass(1s);
  EXPECT_EQ(updated(), "staged");
}

TEST_F(LaptopDay, GoesOnWithinAMinuteOfAWorkingNetwork) {
  const auto nobodyAnswers = [this] {
    for (const char* all : {"*", "CONNECT *"}) fail(all, {{"silence", true}});
  };
  const auto somebodyElseAnswers = [this] { fail("CONNECT *", {{"certificate", "localhost"}}); };
  struct Trouble {
    std::string name;
    std::function<void()> begin;
  };
  // Just the first of these is reported through `connection`; the others leave it as it is and
  // show in requests alone.
  for (const auto& [name, begin] : {
           Trouble{"late", [&] { connection.set(false); }},
           Trouble{"silent", nobodyAnswers},
           Trouble{"behind a sign-in page", somebodyElseAnswers},
           Trouble{"dated wrongly",
                   [&] {
                     setDate(-24h * 365);
                     somebodyElseAnswers();
                   }},
       }) {
    SCOPED_TRACE(name);
    beginWork();
    sleep(begin);
    // The trouble lasts 30 times 5 seconds, 150 in all, so that attempts fail repeatedly. Waiting
    // for 2 answers instead of 15 brings the least real time down from 9 seconds to 1.2.
    for (int i = 0; i < 30; ++i) pass(5s, 2);
    EXPECT_FALSE(isWorkDone());

    // Also lifts the hold on the manifests from `beginWork`, so that the documents can finish. The
    // date is right before `connection` reports a network, so what starts upon that report meets
    // working conditions.
    sandbox.ask("DELETE", "/failures");
    setDate(0h);
    connection.set(true);
    for (int seconds = 0; seconds < 60 && !isWorkDone(); ++seconds) pass(1s);
    // ASSERT leaves the loop here, as unfinished work would spill into the next round.
    ASSERT_TRUE(isWorkDone()) << unsaved() << " documents are missing, the update is " << updated();
  }
}
