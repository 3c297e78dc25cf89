/*
 * Plays activations, deactivations and key removals against each other over a key store that can
 * refuse or hold its calls. An activation loads the owner's key; if there is none, it has the
 * owner's folder put aside and stores a new key before the account becomes current. Whatever
 * overtakes it meanwhile makes it end with ACCOUNT_CHANGED. Tests of such overlaps call hold(),
 * begin the competing work and then release(), since nothing would overlap if each call finished
 * at once.
 */
#include "vault/mobile_account_coordinator.h"

#include <gtest/gtest.h>

#include "core/notifications.h"
#include "core/offline_error.h"
#include "support/loop.h"
#include "support/played_key_store.h"

using namespace velmor;
using namespace velmor::test;

namespace {

// SHA-256 of "ada" and of "bob".
constexpr auto kAda = "fdee430d40bd57deeac186cd9790033d0f06f909a8806e7ce6e717ab7c7d5029";
constexpr auto kBob = "81b637d8fcd2c6da6359e6963113a1170de795e4b725b84d1e0b4cfd9ec58ce9";

std::string keyOf(const std::string& digest) { return "key." + digest; }

class Accounts : public testing::Test {
 protected:
  void activate(const std::string& owner) { await(accounts.activateAccount(owner)); }
  // Runs the activation as far as it gets without waiting, so it may still be under way on return.
  Running<> begin(const std::string& owner) {
    auto running = spawn([this, owner]() -> Task<> { co_await accounts.activateAccount(owner); });
    runReady();
    return running;
  }
  static std::string codeOf(const Running<>& ended) {
    try {
      await(ended);
    } catch (const OfflineError& failure) {
      return failure.code();
    }
    return "success";
  }
  std::string codeOf(const std::string& owner) { return codeOf(begin(owner)); }
  // Gives the owner id or the error code, so one comparison covers both outcomes.
  std::string active() const {
    try {
      return accounts.requireAccount().ownerId;
    } catch (const OfflineError& failure) {
      return failure.code();
    }
  }
  // Delivers the pending announcements first, then resets the count: each call tells the changes
  // since the last one.
  int changes() {
    runReady();
    return std::exchange(changes_, 0);
  }

  PlayedKeyStore keys;
  std::vector<std::string> putAside;
  MobileAccountCoordinator accounts{keys, [this](std::string folder) -> Task<> {
                                      // The old folder must be out of the way before a new key
                                      // exists, or files sealed with a lost key would lie under
                                      // the new one.
                                      EXPECT_FALSE(keys.items.contains(keyOf(folder)));
                                      putAside.push_back(folder);
                                      co_return;
                                    }};

 private:
  int changes_ = 0;
  Observer observer_ = observe<MobileAccountChanged>([this](const auto&) { ++changes_; });
};

}  // namespace

TEST_F(Accounts, TheFirstActivationMakesAKeyAndLaterOnesFindIt) {
  activate("ada");
  const auto first = accounts.requireAccount();
  EXPECT_EQ(first.directoryName(), kAda);
  EXPECT_EQ(keys.items.at(keyOf(kAda)).size(), 32U);
  EXPECT_EQ(putAside, std::vector<std::string>{kAda});
  EXPECT_EQ(changes(), 1);

  activate("ada");
  EXPECT_NO_THROW(accounts.ensureCurrent(first));
  // Activating the owner who is already active is no change.
  EXPECT_EQ(changes(), 0);

  accounts.deactivate();
  EXPECT_EQ(active(), "OFFLINE_LOCKED");
  activate("ada");
  // Owner and key are the same, but an account taken before the deactivation does not become valid
  // again.
  EXPECT_THROW(accounts.ensureCurrent(first), OfflineError);
  EXPECT_TRUE(std::ranges::equal(accounts.requireAccount().key.bytes(), first.key.bytes()));
  EXPECT_EQ(putAside.size(), 1U);
}

TEST_F(Accounts, OwnerIdsHaveOneTo1024Characters) {
  activate("ada");
  std::string longest;
  // Each "é" takes two bytes in UTF-8, so 1024 of them are 2048 bytes: the limit counts
  // characters.
  for (int i = 0; i < 1024; ++i) longest += "é";
  EXPECT_EQ(codeOf(""), "UNAUTHORIZED");
  EXPECT_EQ(codeOf(longest + "é"), "UNAUTHORIZED");
  // A refused id leaves the active account alone.
  EXPECT_EQ(active(), "ada");
  EXPECT_EQ(codeOf(longest), "success");
}

TEST_F(Accounts, AKeyringThatDoesNotAnswerNeverLeadsToANewKey) {
  const Bytes key(32, 7);
  keys.items[keyOf(kAda)] = key;
  // The key exists but cannot be read. Were that taken for a missing key, a new one would replace
  // it and the saved files could no longer be opened.
  keys.refusesReading = true;
  EXPECT_THROW(activate("ada"), KeyringUnavailable);
  EXPECT_EQ(active(), "OFFLINE_LOCKED");
  EXPECT_EQ(changes(), 1);
  EXPECT_TRUE(putAside.empty());

  keys.refusesReading = false;
  activate("ada");
  EXPECT_TRUE(std::ranges::equal(accounts.requireAccount().key.bytes(), key));
}

TEST_F(Accounts, AnUnusableKeyOrStoreLeavesNobodyActive) {
  keys.items[keyOf(kAda)] = Bytes(16, 7);
  EXPECT_EQ(codeOf("ada"), "CONTENT_CORRUPTED");
  // A key of the wrong length is reported and left as it is, not replaced.
  EXPECT_EQ(keys.items.at(keyOf(kAda)).size(), 16U);
  EXPECT_EQ(changes(), 1);

  keys.refusesWriting = true;
  EXPECT_THROW(activate("bob"), KeyringUnavailable);
  EXPECT_EQ(active(), "OFFLINE_LOCKED");
}

TEST_F(Accounts, ADeactivationMeanwhileWins) {
  keys.hold();
  const auto first = begin("ada");
  const auto joined = begin("ada");
  accounts.deactivate();
  const auto again = begin("ada");
  keys.release();
  EXPECT_EQ(codeOf(first), "ACCOUNT_CHANGED");
  EXPECT_EQ(codeOf(joined), "ACCOUNT_CHANGED");
  EXPECT_EQ(codeOf(again), "success");
  EXPECT_EQ(active(), "ada");
  // Three activations need three calls. The second joins the first; the overtaken first still
  // stores its key, and the last one finds it there.
  EXPECT_EQ(keys.calls,
            (std::vector<std::string>{"load " + keyOf(kAda), "store " + keyOf(kAda), "load " + keyOf(kAda)}));
}

TEST_F(Accounts, TheLastOwnerAskedForBecomesActive) {
  activate("ada");
  keys.hold();
  const auto bob = begin("bob");
  // Asking for another owner ends the current account at once, before the key store has answered.
  EXPECT_EQ(active(), "OFFLINE_LOCKED");
  const auto ada = begin("ada");
  keys.release();
  EXPECT_EQ(codeOf(bob), "ACCOUNT_CHANGED");
  EXPECT_EQ(codeOf(ada), "success");
  EXPECT_EQ(active(), "ada");
}

TEST_F(Accounts, RemovingAKeyEndsItsOwnersAccountOnly) {
  activate("bob");
  activate("ada");
  // Clears the count of the two activations.
  changes();
  await(accounts.removeKey(kBob));
  EXPECT_EQ(changes(), 0);
  EXPECT_EQ(active(), "ada");

  keys.refusesWriting = true;
  EXPECT_THROW(await(accounts.removeKey(kAda)), KeyringUnavailable);
  EXPECT_EQ(changes(), 1);
  // The account ends even though its key could not be removed.
  EXPECT_EQ(active(), "OFFLINE_LOCKED");
}

TEST_F(Accounts, AnActivationWaitsForARunningRemovalAndGetsANewKey) {
  activate("ada");
  const auto old = accounts.requireAccount();
  keys.hold();
  const auto removal = spawn([this]() -> Task<> { co_await accounts.removeKey(kAda); });
  runReady();
  // Must wait for the held removal; otherwise it could pick up the very key that is about to go.
  const auto activation = begin("ada");
  keys.release();
  EXPECT_EQ(codeOf(activation), "success");
  EXPECT_TRUE(removal.ended());
  EXPECT_FALSE(std::ranges::equal(accounts.requireAccount().key.bytes(), old.key.bytes()));
  EXPECT_EQ(putAside, (std::vector<std::string>{kAda, kAda}));
}
