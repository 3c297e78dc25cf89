/*
 * Checks that the description of a failure is useful in a log without giving away text from
 * outside, such as a file name. The first test compares descriptions directly; the second lets
 * spawned work fail and collects what reaches the log.
 */
#include "core/cause.h"

#include <gtest/gtest.h>

#include <regex>
#include <system_error>

#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "core/spawn.h"
#include "core/update_failure.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

template <class Thrown>
std::string causeOfThrown(Thrown failure) {
  // Taking the failure by its concrete type matters: make_exception_ptr stores the static type,
  // and a base class here would slice it.
  return causeOf(std::make_exception_ptr(std::move(failure)));
}

}  // namespace

TEST(Cause, TellsOurOwnWordsAndNeverAnothers) {
  // Held in a std::string, unlike the literals passed below, whose words may appear in the
  // description.
  const std::string outside = "rent arrears.pdf";
  EXPECT_EQ(causeOfThrown(DesktopFailure::manual("Wait for it.")), "velmor::DesktopFailure: Wait for it.");
  EXPECT_EQ(causeOfThrown(OfflineError::invalidAsset("too large")),
            "velmor::OfflineError: The content asset is invalid: too large");
  EXPECT_EQ(causeOfThrown(UpdateFailure(UpdateFailure::Kind::expired)), "velmor::UpdateFailure: expired");
  // The category and number remain, 28 being ENOSPC on Linux; the accompanying text is dropped.
  EXPECT_EQ(causeOfThrown(std::system_error(ENOSPC, std::generic_category(), outside)),
            "std::system_error: generic 28");
  for (const auto& cause :
       {causeOfThrown(DesktopFailure::manual(outside)), causeOfThrown(OfflineError::invalidAsset(outside)),
        causeOfThrown(OfflineError::invalidManifest("missing " + outside)),
        causeOfThrown(std::runtime_error(outside))}) {
    EXPECT_FALSE(cause.empty());
    EXPECT_EQ(cause.find("rent"), std::string::npos) << cause;
  }
}

TEST(Cause, StandsInTheLogOnceWithThePlaceWhereTheWorkBegan) {
  std::string told;
  // A lambda without captures converts to the C callback, so the target string travels as user
  // data.
  const auto handler = g_log_set_handler(
      "Velmor", G_LOG_LEVEL_DEBUG,
      [](auto*, auto, const char* line, gpointer all) { *static_cast<std::string*>(all) += line; }, &told);
  for (int times = 0; times < 2; ++times) {
    const auto work = spawn([]() -> Task<> {
      co_await stopIfCancelled();
      throw std::runtime_error("rent arrears");
    });
    EXPECT_FALSE(await(outcome(work)).succeeded());
  }
  // The handler holds a pointer to told, so it has to go before that string does.
  g_log_remove_handler("Velmor", handler);
  // The whole text must match, so each of the two failures is logged exactly once, with this file
  // as its origin and without its message.
  EXPECT_TRUE(std::regex_match(told, std::regex(R"((cause_test\.cpp:\d+: std::runtime_error){2})"))) << told;
}
