/*
 * Interrupts a research run at each of its waits and checks that it ends as it should. The hooks
 * of the played browser and service both lead to `pass`, which holds the run at one chosen wait.
 * `atEachWait` repeats a fresh run, holding it one wait later each time, until a run gets through
 * unheld. Each test says what happens during the wait and what must be true after it. The last
 * three tests set up single situations by hand.
 */
#include <gtest/gtest.h>

#include <set>

#include "platform/http_failure.h"
#include "runs/run_world.h"

using namespace velmor;
using namespace velmor::test;

namespace fs = std::filesystem;

namespace {

/// Something comes between at each wait of a run for the research site or the service, in turn.
class InterruptionsTest : public testing::Test, protected RunWorld {
 protected:
  // Browser and service share one counter, so their waits are numbered in a single sequence.
  InterruptionsTest() {
    browser.beforeStep = [this](std::string) -> Task<> { co_await pass(); };
    service.beforeAnswer = [this](std::string) -> Task<> { co_await pass(); };
  }

  /// `happens` gets the id of the run while it waits, `after` once all has come to rest.
  void atEachWait(const std::function<void(const std::string&)>& happens,
                  const std::function<void(const std::string&)>& after) {
    // Round 1 holds the first wait, round 2 the second, and so on. A run that completes without
    // being held has fewer waits than the round's number, and that ends the loop.
    for (int wait = 1;; ++wait) {
      SCOPED_TRACE("wait " + std::to_string(wait));
      // What the last round left would otherwise stop this one at once or blur its count of
      // searches.
      held_.reset();
      until_ = wait;
      browser.searched.clear();
      service.state = "unknown";
      const auto id = ask();
      runUntil([&] { return held_ || (status(id) == "completed" && !activity.execution); });
      if (!held_) {
        // At least ten rounds must have been held, or the hooks were hardly reached and the test
        // proved little.
        EXPECT_GT(wait, 10);
        return settle();
      }
      happens(id);
      // Lets the interruption reach the run before its wait ends.
      runReady();
      held_->resolve();
      runUntil([&] { return !activity.execution; });
      settle();
      after(id);
      EXPECT_FALSE(browser.overlapped);
      EXPECT_FALSE(browser.bound);
    }
  }
  bool hasFound(const std::string& id) { return !store.require(id).results().empty(); }
  bool isPlanned(const std::string& id) { return !store.require(id).plan().is_null(); }

  /// Everything that brings runs back by itself.
  void recover() {
    // The connection must be back before the runs are resumed.
    network.set(true);
    await(suspension.resumeSuspendedRuns(account()));
    await(suspension.resumeWaitingRuns(account()));
    settle();
  }
  void expectComplete(const std::string& id) {
    awaitStatus(id, "completed");
    // With every planned search carried out the service hears "complete", with one left out
    // "partial".
    EXPECT_EQ(service.state, store.require(id).carriedOut() == service.searches ? "complete" : "partial");
    EXPECT_FALSE(store.require(id).owesService());
    EXPECT_LE(browser.searched.size(),
              service.searches + 1);  // Only the one that was interrupted came again.
  }

 private:
  Task<> pass() {
    // Reaches zero at the chosen wait only; later ones count on below zero and pass.
    if (--until_ != 0) co_return;
    const Completion<> held;
    // The copy shares its state with `held`, so resolving it from outside wakes this wait.
    held_ = held;
    co_await held.wait();
  }

  int until_ = 0;
  std::optional<Completion<>> held_;
};

}  // namespace

TEST_F(InterruptionsTest, WhatThePersonCancelledStaysCancelled) {
  atEachWait(
      [&](const std::string& id) { await(commands.cancel({{"runId", id}}, account())); },
      [&](const std::string& id) {
        // At a late wait the run may be done already, and then there is nothing left to cancel.
        if (status(id) == "completed") return expectComplete(id);
        const auto searches = browser.searched.size();
        recover();
        EXPECT_EQ(status(id), "cancelled");
        EXPECT_EQ(browser.searched.size(), searches);
        EXPECT_FALSE(store.require(id).owesService());
        // How far the run had come decides: with results it is "partial", with only a plan it has
        // failed, and without a plan the service never heard of it and keeps the state from the
        // start of the round.
        EXPECT_EQ(service.state, hasFound(id) ? "partial" : isPlanned(id) ? "failed: cancelled" : "unknown");
      });
}

TEST_F(InterruptionsTest, WhatTheComputerStoppedGoesOn) {
  atEachWait(
      [&](const std::string&) {
        // The network goes first, so the pause is put down to a network error.
        network.set(false);
        suspension.suspend();
      },
      [&](const std::string& id) {
        if (status(id) != "completed") {
          EXPECT_EQ(status(id), "paused");
          EXPECT_EQ(error(id), "network_error");
        }
        recover();
        expectComplete(id);
      });
}

TEST_F(InterruptionsTest, ALockedSessionLosesNothing) {
  atEachWait(
      [&](const std::string&) {
        suspension.suspendAndReset();
        accounts.deactivate();
      },
      [&](const std::string& id) {
        // Recovery asks for the active account, so someone has to be signed in again.
        enter();
        recover();
        expectComplete(id);
      });
}

TEST_F(InterruptionsTest, ASkippedSearchIsLeftOut) {
  browser.findJudgement();
  atEachWait(
      [&](const std::string& id) {
        const auto& record = store.require(id);
        // There may be no current search. "none" then only fills the field, as the skip is not
        // sent.
        const Json options = {{"runId", id}, {"queryId", record.currentQueryID().value_or("none")}};
        if (record.canSkipSearch()) await(commands.skipSearch(options, account()));
      },
      [&](const std::string& id) {
        expectComplete(id);
        const std::set<std::string> searched(browser.searched.begin(), browser.searched.end());
        // A search that came twice would make the set smaller than the list.
        EXPECT_EQ(searched.size(), browser.searched.size());  // None came again.
      });
}

TEST_F(InterruptionsTest, APauseLastsUntilThePersonResumes) {
  atEachWait(
      [&](const std::string& id) {
        const auto& record = store.require(id);
        const Json options = {{"runId", id}, {"queryId", record.currentQueryID().value_or("none")}};
        // A pause is possible only where a search could be skipped; at the other waits it is
        // refused and the run goes on to its end.
        if (record.canSkipSearch()) {
          await(commands.pauseRun(options, account()));
        } else {
          EXPECT_THROW(await(commands.pauseRun(options, account())), DesktopFailure);
        }
      },
      [&](const std::string& id) {
        if (status(id) == "completed") return;
        // Nothing that restarts runs by itself may lift a pause that the person asked for.
        recover();
        EXPECT_EQ(status(id), "paused");
        EXPECT_EQ(error(id), "user_paused");
        resume(id);
        expectComplete(id);
      });
}

TEST_F(InterruptionsTest, RunsGoOnAfterAWorkerThatNeverBegan) {
  // The worker starts with no run to work on, and the store is then emptied under it. A new
  // question must still find a worker.
  runs.worker.startWorker(account());
  store.reset();
  await(store.ensureLoaded(account()));
  awaitStatus(ask(), "completed");
}

TEST_F(InterruptionsTest, TheServiceHearsOfACancelledRunAlsoWhenNoOtherWaits) {
  browser.beforeStep = [](std::string step) -> Task<> {
    // Nobody resolves this completion, so the search waits until the run is paused.
    if (step == "search") co_await Completion<>().wait();
  };
  const auto id = ask();
  runUntil([&] { return store.require(id).canSkipSearch(); });
  await(commands.pauseRun({{"runId", id}, {"queryId", "q1"}}, account()));
  settle();

  // The `co_return` after the throw makes this a coroutine, so the failure comes when it is
  // awaited and not when it is called.
  service.beforeAnswer = [](std::string) -> Task<> {
    throw HttpFailure(HttpFailure::Kind::timedOut);
    co_return;
  };
  await(commands.cancel({{"runId", id}}, account()));
  settle();
  // The cancellation succeeds here though the service timed out, and the service still believes in
  // its plan.
  EXPECT_EQ(service.state, "planned");
  service.beforeAnswer = [](std::string) -> Task<> { co_return; };
  // Half a minute later the message is sent again, with no other run there to prompt it.
  clock.turn(std::chrono::seconds(30));
  runUntil([&] { return service.state == "failed: cancelled"; });
}

TEST_F(InterruptionsTest, AQuestionGoesOnOnceItsRecordOrTheDataFolderIsBack) {
  const auto elsewhere = place / "elsewhere";
  for (const bool isFolder : {false, true}) {
    SCOPED_TRACE(isFolder);
    // Suspended first, so the question is stored but cannot run before its record is moved away.
    suspension.suspend();
    const auto id = ask();
    const auto record = await(vault.run([&](OfflineVault& opened) {
                          return opened.readableAsset(SCCRunStore::checkpointOf(id), "capture");
                        })).file;
    const auto away = isFolder ? place / "vault" : record;
    fs::rename(away, elsewhere);
    if (!isFolder) fs::create_directory(away);  // Reading that fails.
    // Forgets the runs in memory, so that they have to be read from the disk.
    store.reset();
    await(suspension.resumeSuspendedRuns(account()));
    settle();
    EXPECT_EQ(store.find(id), nullptr);

    // Clears whatever stands in the old place, since a folder cannot be renamed onto one that is
    // not empty.
    fs::remove_all(away);
    fs::rename(elsewhere, away);
    // With the data folder back, listing the runs is enough to load them. A single record is tried
    // again when the clock moves on.
    if (isFolder) {
      EXPECT_FALSE(await(commands.listRuns(Json::object(), account())).at("runs").empty());
    } else {
      clock.turn(std::chrono::seconds(30));
    }
    runUntil([&] { return store.find(id) != nullptr; });
    awaitStatus(id, "completed");
  }
}
