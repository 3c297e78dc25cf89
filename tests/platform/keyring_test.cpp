/*
 * Checks a keychain that stores secrets through the desktop's keyring service, against a private
 * service started for each test. The service can be locked, frozen, restarted or absent, and the
 * answers of the person at its prompts are arranged before the call that needs them. The main rule
 * is that a keyring that can't be reached or opened raises KeyringUnavailable, while an empty
 * result means that there is no secret. Whether a prompt may appear is a permission shared by the
 * whole process and granted by allowPrompt().
 */
#include "platform/keyring.h"

#include <gtest/gtest.h>

#include "support/loop.h"
#include "support/played_clock.h"
#include "support/private_keyring.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;
using Start = PrivateKeyring::Start;

namespace {

// The zero bytes would cut the secret short if it were handled as a C string, and 255 cannot occur
// in UTF-8.
const Bytes kBinary = {0, 255, 10, 0, 128, 0};

std::optional<Bytes> load(OfflineKeychain& keychain, const std::string& account) {
  return await(keychain.load(account));
}

/// Runs a step that may prompt. The service itself fails to take one typed password in some hundred, and then
/// the person has to type it again.
void withPrompt(PrivateKeyring& keyring, const std::function<void()>& step) {
  for (int attempt = 1;; ++attempt) {
    // The permission is renewed for each attempt, because a prompt that failed has used it up.
    OfflineKeychain::allowPrompt();
    try {
      return step();
    } catch (const KeyringUnavailable&) {
      // The third failure is passed on. The caller arranges the first password, and this loop only
      // those for further attempts.
      if (attempt == 3) throw;
      keyring.personTypesPassword();
    }
  }
}

}  // namespace

TEST(Keychain, KeepsBinarySecretsApartByNameServiceAndLabel) {
  const PrivateKeyring keyring;
  OfflineKeychain keychain("Velmor.Law");
  OfflineKeychain sites("Velmor.Law", "law.velmor.desktop.scc.v1");
  OfflineKeychain sandbox("Velmor.Law Sandbox");

  EXPECT_EQ(load(keychain, "a"), std::nullopt);
  // Removing an account that does not exist is no error.
  await(keychain.remove("a"));
  await(keychain.store({1}, "a"));
  // Storing again replaces the first secret, as the load below shows.
  await(keychain.store(kBinary, "a"));
  await(sites.store({2}, "a"));
  EXPECT_EQ(load(keychain, "a"), kBinary);
  EXPECT_EQ(load(sites, "a"), Bytes{2});
  EXPECT_EQ(load(sandbox, "a"), std::nullopt);

  await(keychain.remove("a"));
  EXPECT_EQ(load(keychain, "a"), std::nullopt);
  EXPECT_EQ(load(sites, "a"), Bytes{2});
}

TEST(Keychain, TakesAnItemThatHasLostItsSecretForNone) {
  const PrivateKeyring keyring;
  OfflineKeychain keychain("Velmor.Law");
  await(keychain.store({}, "a"));
  // An item with an empty secret reads like a missing one, and can be stored over.
  EXPECT_EQ(load(keychain, "a"), std::nullopt);
  await(keychain.store({1}, "a"));
  EXPECT_EQ(load(keychain, "a"), Bytes{1});
}

TEST(Keychain, ChangesNothingThatIsForbiddenAtTheLastMoment) {
  const PrivateKeyring keyring;
  OfflineKeychain keychain("Velmor.Law");
  // Passed as the last check before a change. What it throws reaches the caller, and both a
  // replacement and a new item are then left undone.
  const auto forbid = [] { throw std::runtime_error("too late"); };
  await(keychain.store({1}, "a"));
  EXPECT_THROW(await(keychain.store({2}, "a", forbid)), std::runtime_error);
  EXPECT_THROW(await(keychain.store({2}, "b", forbid)), std::runtime_error);
  EXPECT_THROW(await(keychain.remove("a", forbid)), std::runtime_error);
  EXPECT_EQ(load(keychain, "a"), Bytes{1});
  EXPECT_EQ(load(keychain, "b"), std::nullopt);
}

TEST(Keychain, ALockedKeyringPromptsOnceAndIsNeverTakenForAnEmptyOne) {
  PrivateKeyring keyring;
  OfflineKeychain keychain("Velmor.Law");
  await(keychain.store({1}, "a"));
  keyring.lock();

  keyring.personDismisses();
  // The first prompt needs no permission here. After it was dismissed, further calls fail without
  // prompting until allowPrompt() is called.
  EXPECT_THROW(load(keychain, "a"), KeyringUnavailable);
  EXPECT_TRUE(keyring.allPromptsShown());

  keyring.personTypesPassword();
  EXPECT_THROW(load(keychain, "a"), KeyringUnavailable);
  EXPECT_THROW(load(keychain, "missing"), KeyringUnavailable);
  EXPECT_THROW(await(keychain.store({2}, "a")), KeyringUnavailable);
  EXPECT_THROW(await(keychain.remove("a")), KeyringUnavailable);
  // The password arranged above is still waiting, which proves that none of the four calls
  // prompted.
  EXPECT_FALSE(keyring.allPromptsShown());

  // Work that nobody asked for leaves the prompt to the person.
  auto quiet = keychain.quiet();
  // Even with permission granted, the quiet keychain does not prompt.
  OfflineKeychain::allowPrompt();
  EXPECT_THROW(load(quiet, "a"), KeyringUnavailable);
  EXPECT_FALSE(keyring.allPromptsShown());

  // Uses up the password that has been waiting since the dismissed prompt.
  withPrompt(keyring, [&] { EXPECT_EQ(load(keychain, "a"), Bytes{1}); });
  EXPECT_TRUE(keyring.allPromptsShown());
  // Once the keyring is open, the quiet keychain reads it like any other.
  EXPECT_EQ(load(quiet, "a"), Bytes{1});
}

TEST(Keychain, IsUnavailableOnceTheServiceEndsAtItsPrompt) {
  PrivateKeyring keyring;
  OfflineKeychain keychain("Velmor.Law");
  keyring.lock();
  keyring.personHesitates();
  const auto asked = spawn([&]() -> Task<> { co_await keychain.load("a"); });
  // The service must end while its prompt is open, so the test waits for the prompt first.
  runUntil([&] { return keyring.allPromptsShown(); });
  keyring.end();
  EXPECT_THROW(await(asked), KeyringUnavailable);
}

TEST(Keychain, ANewUserCreatesTheKeyringWithTheFirstSecret) {
  PrivateKeyring keyring(Start::unused);
  OfflineKeychain keychain("Velmor.Law");
  // Reading finds nothing and needs no prompt; it is storing that asks for a password for the new
  // keyring.
  EXPECT_EQ(load(keychain, "a"), std::nullopt);
  keyring.personTypesPassword();
  withPrompt(keyring, [&] { await(keychain.store({1}, "a")); });
  EXPECT_EQ(load(keychain, "a"), Bytes{1});
}

TEST(Keychain, IsUnavailableWithoutAService) {
  const PrivateKeyring keyring(Start::missing);
  OfflineKeychain keychain("Velmor.Law");
  EXPECT_THROW(load(keychain, "a"), KeyringUnavailable);
}

TEST(Keychain, GivesUpOnAServiceThatStoppedAnsweringAndFindsItAgain) {
  PrivateKeyring keyring;
  PlayedClock clock;
  OfflineKeychain keychain("Velmor.Law", "service", clock);
  await(keychain.store({1}, "a"));

  keyring.freeze();
  const auto stuck = spawn([&]() -> Task<> { co_await keychain.store({2}, "a"); });
  // Moves in steps of a second, so that a time limit set only after an earlier one has passed can
  // also run out within the 30 seconds.
  for (int i = 0; i < 30; ++i) {
    clock.turn(1s);
    runReady();
  }
  ASSERT_TRUE(stuck.ended());
  EXPECT_THROW(await(stuck), KeyringUnavailable);
  keyring.resume();
  // The same keychain object works again, so one timeout does not spoil it for good.
  await(keychain.store({3}, "a"));
  EXPECT_EQ(load(keychain, "a"), Bytes{3});

  keyring.restart();
  // The restarted service still has the secret, and the keychain finds it without being created
  // anew.
  EXPECT_EQ(load(keychain, "a"), Bytes{3});
}
