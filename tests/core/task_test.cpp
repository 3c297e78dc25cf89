/*
 * Checks the coroutine tools: tasks, spawning and cancelling, shared and held work, time limits,
 * turns, worker threads and notifications. Spawned tasks and notifications wait in a loop;
 * runReady runs what is ready, runUntil goes on until a condition holds, and await runs until a
 * task gives its result or throws. Most tests park a task on a Completion, act while it waits,
 * then resolve the gate and look at the order of events. Work spawned for the session ends at
 * cancelSessionWork, while lasting work carries on.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/bound.h"
#include "core/clock.h"
#include "core/notifications.h"
#include "core/single_flight.h"
#include "core/spawn.h"
#include "core/turns.h"
#include "core/worker.h"
#include "support/loop.h"
#include "support/played_clock.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

struct Named {
  std::string text;
};

// Takes the name by value so that the coroutine's frame owns it, even if the caller's object is
// gone when the task runs.
Task<std::string> greet(Named name) { co_return "hello " + name.text; }
Task<int> throwing() {
  throw std::runtime_error("broken");
  // Never reached, but co_return makes this function a coroutine. Without it the exception would
  // leave the call itself and not travel through the task.
  co_return 1;
}
Task<int> countDown(int n) {
  for (; n > 0; --n) (void)co_await greet({.text = std::to_string(n)});
  co_return n;
}

}  // namespace

TEST(RunUntil, LetsTheProgramGoOnThoughItsConditionTakesLong) {
  bool hasGoneOn = false;
  post([&] { hasGoneOn = true; });
  // If a slow condition used up every round, the posted step would never run and this would never
  // return.
  runUntil([&] {
    std::this_thread::sleep_for(20ms);
    return hasGoneOn;
  });
}

TEST(Task, GivesValuesAndFailures) {
  EXPECT_EQ(await(greet({.text = "a name long enough to live on the heap"})),
            "hello a name long enough to live on the heap");
  EXPECT_THROW(await(throwing()), std::runtime_error);
}

TEST(Task, TravelsThroughAStoredFunction) {
  const AsyncFunction<std::string(std::string)> ask = [](std::string name) -> Task<std::string> {
    co_return co_await greet({.text = name});
  };
  EXPECT_EQ(await(ask("you")), "hello you");
}

// Were each await to resume its caller on top of the last one, 200,000 of them would overflow the
// stack.
TEST(Task, ALongChainOfAwaitsKeepsTheStackFlat) { EXPECT_EQ(await(countDown(200'000)), 0); }

TEST(Task, GoesOnAwaitingAfterAFailure) {
  const auto text = await([]() -> Task<std::string> {
    // outcome turns the exception into a value, because co_await is not allowed inside a catch
    // block.
    const auto result = co_await outcome(throwing());
    co_return co_await greet({.text = result.succeeded() ? "value" : "failure"});
  }());
  EXPECT_EQ(text, "hello failure");
}

TEST(Spawn, StartsInOrderAndNeverInsideTheStepThatCreatesIt) {
  std::vector<int> order;
  spawn([&]() -> Task<> {
    order.push_back(1);
    co_return;
  });
  spawn([&]() -> Task<> {
    order.push_back(2);
    co_return;
  });
  // spawn only queues the task, so the code that spawns can finish its own step first.
  EXPECT_TRUE(order.empty());
  runReady();
  EXPECT_EQ(order, (std::vector{1, 2}));
}

TEST(Spawn, KeepsTheOwnerOfAMethodAliveWhileItRuns) {
  struct Owner {
    Completion<> gate;
    std::string text = "alive";
    Task<std::string> run(std::string end) {
      co_await gate.wait();
      co_return text + end;
    }
  };
  auto owner = std::make_shared<Owner>();
  const std::weak_ptr<Owner> watched = owner;
  // Copies of a Completion share one state, so the test can open the gate after it has given the
  // owner away.
  const auto gate = owner->gate;
  const auto running = spawn(std::move(owner), &Owner::run, std::string("!"));
  runReady();
  // The test holds only a weak pointer here; the running task alone keeps the owner alive.
  EXPECT_FALSE(watched.expired());
  gate.resolve();
  EXPECT_EQ(await(running), "alive!");
  // Gives the ended task a chance to let go of its owner.
  runReady();
  EXPECT_TRUE(watched.expired());
}

TEST(Spawn, CancellingCutsTheWaitOfAnAwaitedCallAndStays) {
  const Completion<> never;
  int ends = 0;
  auto running = spawn([&]() -> Task<> {
    const auto inner = [&]() -> Task<> { co_await never.wait(); };
    // The cancel surfaces as a failure of the inner call, which the task catches and survives.
    EXPECT_FALSE((co_await outcome(inner())).succeeded());
    ++ends;
    // The task stays cancelled, so this second wait is cut too and the task ends, although never
    // is not resolved.
    co_await never.wait();
  });
  runReady();
  running.cancel();
  runUntil([&] { return running.ended(); });
  EXPECT_EQ(ends, 1);
  EXPECT_THROW(await(running), Cancelled);
}

TEST(Spawn, CancellingWinsOverAResultThatIsOnItsWay) {
  const Completion<> gate;
  bool wentOn = false;
  auto running = spawn([&]() -> Task<> {
    co_await gate.wait();
    wentOn = true;
  });
  runReady();
  // The gate opens first, but the task has not resumed yet when the cancel comes. The cancel must
  // win, so the line after the wait does not run.
  gate.resolve();
  running.cancel();
  runUntil([&] { return running.ended(); });
  EXPECT_FALSE(wentOn);
}

TEST(Spawn, CancellingOneWaiterLeavesTheSharedTaskAndOtherWaiters) {
  const Completion<> gate;
  const auto shared = spawn([gate]() -> Task<std::string> {
    co_await gate.wait();
    co_return "a result that every waiter receives";
  });
  const auto wait = [shared]() -> Task<std::string> { co_return co_await shared; };
  auto first = spawn(wait);
  const auto second = spawn(wait);
  const auto third = spawn(wait);
  runReady();
  // Cancelling ends only this waiter's own wait; the shared task keeps running for the two others.
  first.cancel();
  gate.resolve();
  runUntil([&] { return first.ended() && second.ended() && third.ended(); });
  // Equal texts show that one waiter did not move the result away from the other.
  EXPECT_EQ(await(second), await(third));
}

TEST(Spawn, QuittingCancelsSessionWorkAndWaitsForLastingWork) {
  const Completion<> never;
  const Completion<> gate;
  const auto session = spawn([never]() -> Task<> { co_await never.wait(); });
  const auto lasting = spawnLasting([gate]() -> Task<> { co_await gate.wait(); });
  cancelSessionWork();
  // Lasting work can still be spawned after the session work was cancelled.
  const auto end = spawnLasting([]() -> Task<> { co_return; });
  runReady();
  EXPECT_TRUE(session.ended());
  EXPECT_FALSE(lasting.ended());
  gate.resolve();
  // Returns only when the lasting tasks have ended, so the gate must be resolved before this line.
  await(lastingWork());
  EXPECT_TRUE(lasting.ended());
}

TEST(Spawn, QuittingLeavesASharedTaskToTheLastingWorkThatWaitsForIt) {
  const Completion<int> answer;
  SingleFlight<int> flight;
  const auto ask = [&]() -> Task<int> {
    // Both callers join the same flight, which the session task starts. It must not be tied to
    // that task, or quitting would take the answer from the lasting one.
    co_return co_await flight.join([answer]() -> Task<int> { co_return co_await answer.wait(); });
  };
  const auto session = spawn([&]() -> Task<int> { co_return co_await ask(); });
  const auto lasting = spawnLasting([&]() -> Task<int> { co_return co_await ask(); });
  runReady();
  cancelSessionWork();
  answer.resolve(7);
  EXPECT_EQ(await(lasting), 7);
  EXPECT_THROW(await(session), Cancelled);

  // Nobody resolves this wait, so only cancelSharedWork can end it.
  const auto forgotten = spawnShared([]() -> Task<> { co_await Completion<>().wait(); });
  runReady();
  cancelSharedWork();
  EXPECT_THROW(await(forgotten), Cancelled);
}

TEST(Spawn, AHeldTaskEndsWithItsHolderAndWhenAnotherTakesItsPlace) {
  const Completion<> never;
  const auto wait = [never]() -> Task<> { co_await never.wait(); };
  const auto first = spawn(wait);
  const auto second = spawn(wait);
  {
    Held<> held;
    EXPECT_FALSE(held.runs());
    held = first;
    // Putting another task in place cancels the one held before.
    held = second;
    EXPECT_THROW(await(first), Cancelled);
    EXPECT_TRUE(held.runs());
  }
  // The holder went out of scope at the brace above, which cancelled the task it held.
  EXPECT_THROW(await(second), Cancelled);
}

TEST(Completion, KeepsTheFirstOutcome) {
  const Completion<int> answer;
  EXPECT_TRUE(answer.resolve(1));
  EXPECT_FALSE(answer.resolve(2));
  EXPECT_EQ(await([answer]() -> Task<int> { co_return co_await answer.wait(); }()), 1);
}

TEST(Clock, WakesEachSleeperInItsTurn) {
  Clock& clock = Clock::system();
  const auto begun = clock.now();
  std::vector<int> order;
  const auto sleepFor = [&](std::chrono::milliseconds time) {
    // time is captured by value, since sleepFor has returned before the task starts.
    return spawn([&, time]() -> Task<> {
      co_await clock.sleep(time);
      order.push_back(static_cast<int>(time.count()));
    });
  };
  const auto last = sleepFor(60ms);
  auto cancelled = sleepFor(10ms);
  // The returned handle is dropped, yet the task runs on: 30 appears in the order below.
  sleepFor(30ms);
  sleepFor(0ms);
  runReady();
  cancelled.cancel();
  await(last);
  EXPECT_EQ(order, (std::vector{0, 30, 60}));
  EXPECT_GE(clock.now() - begun, 60ms);
}

TEST(Within, EndsAtTheLimitEvenIfTheWorkNeverEnds) {
  PlayedClock clock;
  const Completion<> never;
  const auto stubborn = [never]() -> Task<int> {
    // waitToEnd keeps waiting through a cancel, unlike wait, so this work cannot be stopped by the
    // time limit.
    co_await never.waitToEnd();
    co_return 1;
  };
  const auto running = spawn([&]() -> Task<int> { co_return co_await within(clock, 5s, stubborn()); });
  clock.turn(4999ms);
  runReady();
  // The limit is exact: still running at 4999 ms, timed out at 5000 ms.
  EXPECT_FALSE(running.ended());
  clock.turn(1ms);
  EXPECT_THROW(await(running), TimedOut);
  // Lets the abandoned work finish before the test ends.
  never.resolve();
  runReady();
}

TEST(Within, ADeadlineInsideLastingWorkOutlivesQuitting) {
  PlayedClock clock;
  const Completion<int> answer;
  const auto ask = [answer]() -> Task<int> { co_return co_await answer.wait(); };
  // The work inside within must count as part of the lasting task. Were it session work, the
  // cancel below would end it before the answer 7 arrives.
  const auto running = spawnLasting([&]() -> Task<int> { co_return co_await within(clock, 5s, ask()); });
  runReady();
  cancelSessionWork();
  answer.resolve(7);
  EXPECT_EQ(await(running), 7);
}

TEST(Turns, LetOneAtATimeThroughInOrderAndSkipWhoGaveUp) {
  Turns turns;
  std::vector<int> order;
  const auto go = [&](int number, const Completion<>& gate) {
    return spawn([&turns, &order, number, gate]() -> Task<> {
      // The turn is held until this object is destroyed at the end of the coroutine, and then the
      // next in line goes.
      const auto turn = co_await turns.next();
      order.push_back(number);
      co_await gate.wait();
      // A positive number marks the entry and a negative one the exit, so 1, -1, 3, -3 shows that
      // the two did not overlap.
      order.push_back(-number);
    });
  };
  const Completion<> gate;
  go(1, gate);
  auto second = go(2, gate);
  const auto third = go(3, gate);
  runReady();
  second.cancel();
  runReady();
  EXPECT_EQ(order, std::vector{1});
  gate.resolve();
  runUntil([&] { return third.ended(); });
  EXPECT_EQ(order, (std::vector{1, -1, 3, -3}));
}

TEST(Turns, PassOnATurnThatCameAsItsTaskGaveUp) {
  Turns turns;
  auto first = await(turns.next());
  const auto ask = [&turns]() -> Task<> { (void)co_await turns.next(); };
  auto second = spawn(ask);
  const auto third = spawn(ask);
  runReady();
  // Frees the turn for second, which is cancelled before it can resume. It must pass the turn on,
  // or third would wait for ever.
  first.reset();
  second.cancel();
  EXPECT_NO_THROW(await(third));
}

TEST(Turns, LetAsManyThroughAtATimeAsTheyAreTold) {
  Turns turns(2);
  int running = 0;
  const Completion<> gate;
  std::vector<Running<>> tasks;
  for (int i = 0; i < 5; ++i) {
    tasks.push_back(spawn([&]() -> Task<> {
      const auto turn = co_await turns.next();
      EXPECT_LE(++running, 2);
      co_await gate.wait();
      --running;
    }));
  }
  runReady();
  EXPECT_EQ(running, 2);
  // This one is still waiting for a turn, and its place in line must not block those behind it.
  tasks[2].cancel();
  gate.resolve();
  await(tasks[4]);
}

TEST(Bound, AStaleGuardWinsOverTheOutcome) {
  struct Guard {
    bool current;
    void requireCurrent() const {
      if (!current) throw std::domain_error("account changed");
    }
  };
  EXPECT_EQ(await(bound(Guard{true}, greet({.text = "x"}))), "hello x");
  // Both sides fail here, and the guard's error is the one that comes out.
  EXPECT_THROW(await(bound(Guard{false}, throwing())), std::domain_error);
}

TEST(Worker, WaitsForRunningWorkAfterACancelAndTellsItToStop) {
  // Atomic because the worker thread writes them while the test's thread reads.
  std::atomic<bool> started = false;
  std::atomic<bool> ended = false;
  auto running = spawn([&]() -> Task<> {
    co_await onWorker([&](const std::stop_token& stop) {
      started = true;
      while (!stop.stop_requested()) std::this_thread::yield();
      ended = true;
    });
  });
  runUntil([&] { return started.load(); });
  running.cancel();
  runUntil([&] { return running.ended(); });
  // The work uses variables of this test by reference, so the task may not end before the work has
  // returned.
  EXPECT_TRUE(ended);
}

TEST(Worker, AnIsolatedObjectServesItsCallsInOrder) {
  Isolated<std::vector<int>> numbers(std::make_unique<std::vector<int>>());
  std::vector<Running<std::size_t>> calls;
  for (int i = 0; i < 50; ++i) {
    calls.push_back(spawn([&numbers, i]() -> Task<std::size_t> {
      // The vector is touched only inside functions passed to run, which take their turns, so it
      // needs no lock.
      co_return co_await numbers.run([i](std::vector<int>& all) {
        all.push_back(i);
        return all.size();
      });
    }));
  }
  const auto all = await(numbers.run([](std::vector<int>& object) { return object; }));
  runUntil([&] { return calls.back().ended(); });
  // Each call appended its own number, so the vector is sorted only if the calls ran in the order
  // they were made.
  EXPECT_TRUE(std::ranges::is_sorted(await(numbers.run([](std::vector<int>& object) { return object; }))));
}

TEST(Notifications, ArriveLaterInOrderAndEndWithTheirObserver) {
  struct Changed {
    int value;
  };
  std::vector<int> seen;
  auto observer = observe<Changed>([&](const Changed& event) { seen.push_back(event.value); });
  notify(Changed{1});
  notify(Changed{2});
  EXPECT_TRUE(seen.empty());
  runReady();
  notify(Changed{3});
  // Ending the observer also drops the event with value 3, which was sent but not yet delivered.
  observer = {};
  runReady();
  EXPECT_EQ(seen, (std::vector{1, 2}));
}

TEST(Notifications, KeepNothingOfObserversThatEnded) {
  // A type local to this test has its own list of observers, so other tests cannot change the
  // count.
  struct Rare {};
  for (int i = 0; i < 100; ++i) (void)observe<Rare>([](const auto&) {});
  // A hundred observers came and went, so more than one entry left would mean that the list grows
  // with each.
  EXPECT_LE(detail::Observers<Rare>::shared().callbacks.size(), 1U);
}
