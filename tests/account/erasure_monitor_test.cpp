/*
 * Checks how the monitor notices that the service has erased an account that was once signed in on
 * this device. Registering stores a proof per owner in the key store and reports it to the
 * service; a later check asks about the stored owners and removes the local data of those erased.
 * The tests drive a sandbox service, a clock turned by hand and the stored item itself, and they
 * start with Nora registered and Bert signed in.
 */
#include "account/erasure_monitor.h"

#include <gtest/gtest.h>

#include "core/identifiers.h"
#include "core/record_json.h"
#include "platform/crypto.h"
#include "support/account_journey.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kItem = "erasure-checks.v1";

/// Nora has been signed in here. Now Bert is.
class ErasureMonitorTest : public AccountJourney {
 protected:
  // Nora has to be registered before Bert signs in, since registerOwner works for whoever is
  // signed in. Bert has no proof yet when a test begins.
  ErasureMonitorTest() {
    nora = signInAnew("nora@firm.test");
    await(monitor.registerOwner());
    bert = signInAnew("bert@firm.test");
  }

  std::string signInAnew(const std::string& email) {
    sandbox.ask("POST", "/users", {{"email", email}, {"password", "Pass-Word-1"}, {"name", email}});
    (void)await(service->signIn(email, "Pass-Word-1", "form"));
    return fence.authorization()->ownerId;
  }
  void eraseNora() const { sandbox.ask("POST", "/users/erase", {{"email", "nora@firm.test"}}); }
  /// From now on each request to this path fails.
  void failing(const std::string& path) const {
    sandbox.ask("POST", "/failures", {{"at", "* https://api.velmor.test" + path}, {"status", 503}});
  }

  ErasureProofs::All proofs() const {
    const auto stored = keys.items.find(kItem);
    // No stored item reads as no proofs, so owners() is then empty rather than a failure.
    return stored == keys.items.end() ? ErasureProofs::All()
                                      : fromJson<ErasureProofs::All>(parseJson(textOf(stored->second)));
  }
  std::set<std::string> owners() const {
    std::set<std::string> found;
    for (const auto& [owner, _] : proofs()) found.insert(owner);
    return found;
  }
  std::size_t registrations() const {
    std::size_t count = 0;
    for (const auto& entry : sandbox.ask("GET", "/requests")) {
      // The comparison adds 1 for a match and 0 otherwise. Refused attempts would count too if the
      // sandbox logs them, so the tests compare differences.
      count += entry.at("request").get<std::string>().find("register-erasure-check") != std::string::npos;
    }
    return count;
  }

  std::string nora, bert;
  // The owner is passed by value so that it lives on in the coroutine while eraseAccount is
  // suspended.
  NativeErasureMonitor monitor{
      {.http = api,
       .keys = keys,
       .fence = fence,
       .clock = clock,
       .erase = [this](std::string owner) -> Task<> { co_await service->eraseAccount(owner); }}};
};

}  // namespace

TEST_F(ErasureMonitorTest, RemovesWhatTheServiceErasedWhileSomebodyElseIsSignedIn) {
  await(monitor.check(true));
  // The extra parentheses keep the macro from splitting its arguments at the comma inside the
  // braces. Bert is listed because the check registered him as well.
  EXPECT_EQ(owners(), (std::set{nora, bert}));
  EXPECT_TRUE(removedAccounts.empty());

  eraseNora();
  await(monitor.check(false));  // Too soon after the last one.
  EXPECT_TRUE(removedAccounts.empty());
  // A check with false waits until 60 seconds have passed since the last one; true asks at once.
  clock.turn(60s);
  await(monitor.check(false));
  EXPECT_EQ(removedAccounts, std::set{sha256Hex(nora)});
  EXPECT_EQ(owners(), std::set{bert});
  EXPECT_EQ(state(), "signedIn");
}

TEST_F(ErasureMonitorTest, RegistersTheSameProofOnceADay) {
  const auto first = proofs().at(nora);
  EXPECT_TRUE(isSha256Hex(first.proof));
  EXPECT_EQ(first.renewed, first.created);

  failing("/profile?action=register*");
  await(monitor.registerOwner());
  // The proof is stored even though its registration failed, with renewed left empty. The next
  // attempt can therefore send the same proof again.
  const auto unconfirmed = proofs().at(bert);
  EXPECT_EQ(unconfirmed.renewed, std::nullopt);
  sandbox.ask("DELETE", "/failures");
  clock.turn(1h);
  await(monitor.registerOwner());
  EXPECT_EQ(proofs().at(bert).proof, unconfirmed.proof);
  EXPECT_EQ(proofs().at(bert).renewed, clock.date());

  const auto sent = registrations();
  // One second short of a day nothing is sent; the second after it completes the day and sends
  // exactly one request.
  clock.turn(24h - 1s);
  await(monitor.registerOwner());
  EXPECT_EQ(registrations(), sent);
  clock.turn(1s);
  await(monitor.registerOwner());
  EXPECT_EQ(registrations(), sent + 1);
  EXPECT_EQ(proofs().at(bert).renewed, clock.date());
}

TEST_F(ErasureMonitorTest, RemovesNothingWithoutAnAnswer) {
  eraseNora();
  failing("/profile/erasure-status");
  await(monitor.check(true));
  EXPECT_EQ(owners(), (std::set{nora, bert}));

  sandbox.ask("DELETE", "/failures");
  keys.refusesReading = true;
  await(monitor.check(true));
  keys.refusesReading = false;
  // A damaged item must be left as it is: overwriting it would lose Nora's proof and with it the
  // means to learn of her erasure.
  const auto stored = std::exchange(keys.items[kItem], bytesOf("{damaged"));
  await(monitor.check(true));
  EXPECT_EQ(keys.items[kItem], bytesOf("{damaged"));
  EXPECT_TRUE(removedAccounts.empty());

  keys.items[kItem] = stored;
  // Nora was erased from the start, so this removal shows that the earlier checks held back for
  // want of an answer.
  await(monitor.check(true));
  EXPECT_EQ(removedAccounts, std::set{sha256Hex(nora)});
}

TEST_F(ErasureMonitorTest, ForgetsWhoHasNotSignedInForTwoYears) {
  // 731 days are two years with a leap day, and exactly that age is still kept. One second more
  // drops Nora's proof but removes none of her data.
  clock.turn(731 * 24h);
  await(monitor.check(true));
  EXPECT_EQ(owners(), (std::set{nora, bert}));
  clock.turn(1s);
  await(monitor.check(true));
  EXPECT_EQ(owners(), std::set{bert});
  EXPECT_TRUE(removedAccounts.empty());
}
