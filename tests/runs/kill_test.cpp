#include <gtest/gtest.h>

#include <ctime>
#include <random>
#include <thread>

#include "support/temporary_folder.h"
#include "support/victim.h"

using namespace velmor::test;
using namespace std::chrono_literals;

/// For hundreds of kills, past the time limit of ctest:
/// VELMOR_KILLS=200 build/test/tests/runs-tests --gtest_filter='RunKill.*'
TEST(RunKill, CompletesTheRunAndRepeatsNoSavedSearch) {
  const char* asked = std::getenv("VELMOR_KILLS");
  const int kills = asked ? std::atoi(asked) : 6;
  std::minstd_rand random(static_cast<unsigned>(std::time(nullptr)));
  for (int killed = 0; killed < kills;) {
    const TemporaryFolder folder;
    int saved = 0;
    for (bool isLast = false; !isLast;) {
      isLast = killed % 3 == 2;
      Victim victim("runs-victim", folder.path(), 0);
      victim.waitFor(isLast ? "completed 3" : "ready");
      if (!isLast) std::this_thread::sleep_for(random() % 150'000 * 1us);
      victim.kill();
      ++killed;

      auto told = victim.told();
      std::string event;
      for (int number = 0; told >> event >> number;) {
        if (event == "search") ASSERT_GT(number, saved) << "after " << killed << " kills";
        if (event == "saved") saved = std::max(saved, number);
      }
    }
  }
}
