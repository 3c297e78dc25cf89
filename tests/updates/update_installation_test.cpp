/*
 * Runs the desktop installation against a key store that the tests can edit or make refuse, and
 * checks its identity, its proof counter and its keys. An assertion needs the key id of the
 * current identity, so identity() comes before it. Stored items outlive a call, so each step
 * builds on what earlier ones left.
 */
#include <gtest/gtest.h>

#include "core/record_json.h"
#include "core/update_failure.h"
#include "support/loop.h"
#include "support/played_key_store.h"
#include "updates/desktop_update_installation.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using Kind = UpdateFailure::Kind;

class Installation : public testing::Test {
 protected:
  template <class T>
  static std::optional<Kind> failureOf(Task<T> task) {
    return UpdateFailure::kindOf(await(outcome(std::move(task))).failure());
  }
  // The counter is read from the assertion itself, so it is the number handed out, not the one
  // stored.
  std::int64_t proveOnce() {
    const auto keyId = await(installation.identity()).keyId;
    return parseJson(textOf(await(installation.assertion(keyId, {})))).at("counter");
  }
  void put(const std::string& account, std::string_view text) { keys.items[account] = bytesOf(text); }

  // Declared before the installation, whose keychain is built from it.
  PlayedKeyStore keys;
  DesktopUpdateInstallation installation{UpdateKeychain(keys)};
};

}  // namespace

TEST_F(Installation, CountsItsProofs) {
  EXPECT_EQ(proveOnce(), 1);
  EXPECT_EQ(proveOnce(), 2);
  // The next count is the stored one plus one; a leading plus is accepted, so +41 leads to 42.
  put("desktop-counter", "+41");
  EXPECT_EQ(proveOnce(), 42);
  // A negative count is not continued: counting starts over at 1.
  put("desktop-counter", "-5");
  EXPECT_EQ(proveOnce(), 1);
  put("desktop-counter", "9007199254740989");
  EXPECT_EQ(proveOnce(), 9'007'199'254'740'990);
  // The last count given out was 9007199254740990; the next would be 9007199254740991 and is
  // refused.
  EXPECT_EQ(failureOf(installation.assertion(await(installation.identity()).keyId, {})),
            Kind::invalidAttestation);
  EXPECT_EQ(failureOf(installation.assertion("another", {})), Kind::invalidAttestation);
}

TEST_F(Installation, NeverRepeatsACountThatFailedToBeKept) {
  const auto keyId = await(installation.identity()).keyId;
  // A count that cannot be stored yields no proof, so 1 is still unused afterwards.
  keys.refusesWriting = true;
  EXPECT_EQ(failureOf(installation.assertion(keyId, {})), Kind::configuration);
  keys.refusesWriting = false;
  EXPECT_EQ(proveOnce(), 1);
}

TEST_F(Installation, ReplacesAnIdentityWhoseKeyIsLost) {
  const auto old = await(installation.identity());
  proveOnce();
  await(installation.markRegistered("ada", 3));
  EXPECT_EQ(await(installation.identity()).registeredGeneration, 3);

  // Only the key goes. identity() reports the loss and makes no new key by itself; that takes
  // resetAttestation().
  keys.items.erase("desktop-signing-key");
  EXPECT_EQ(failureOf(installation.identity()), Kind::nativeKeyUnavailable);
  await(installation.resetAttestation());
  const auto fresh = await(installation.identity());
  EXPECT_NE(fresh.installationId, old.installationId);
  EXPECT_NE(fresh.keyId, old.keyId);
  EXPECT_EQ(fresh.registeredOwnerId, std::nullopt);
  EXPECT_EQ(fresh.wasAttested, false);

  // One that fits stays.
  await(installation.resetAttestation());
  EXPECT_EQ(await(installation.identity()), fresh);
}

TEST_F(Installation, MakesNothingNewWhileTheKeyringIsLocked) {
  const auto identity = await(installation.identity());
  // An unreadable store is not taken for an empty one: the failure is configuration, not
  // nativeKeyUnavailable, and even a reset leaves the identity alone.
  keys.refusesReading = true;
  EXPECT_EQ(failureOf(installation.identity()), Kind::configuration);
  EXPECT_EQ(failureOf(installation.resetAttestation()), Kind::configuration);
  EXPECT_EQ(failureOf(UpdateKeychain(keys).receiptKey()), Kind::configuration);
  keys.refusesReading = false;
  EXPECT_EQ(await(installation.identity()), identity);
  EXPECT_FALSE(keys.items.contains("receipt-key"));
}

TEST_F(Installation, TellsAnAdministratorItsPublicKey) {
  const Json record = await(installation.enrollmentRecord());
  const auto key = fromBase64(record.at("publicKeyBase64").get<std::string>());
  ASSERT_EQ(key->size(), 65U);
  // This field and keyId hold the same digest of the public key, here in hex and there in base64.
  EXPECT_EQ(record.at("publicKeySHA256"), hex(sha256(*key)));
  EXPECT_EQ(record.at("keyId"), base64(sha256(*key)));
  EXPECT_EQ(record.size(), 6U);
}

TEST_F(Installation, KeepsOneKeyForTheStore) {
  UpdateKeychain keychain(keys);
  const auto first = await(keychain.receiptKey()), second = await(keychain.receiptKey());
  EXPECT_TRUE(std::ranges::equal(first.bytes(), second.bytes()));
  // A stored key of the wrong length is reported and left in place, not replaced by a new one.
  put("receipt-key", "too short");
  EXPECT_EQ(failureOf(keychain.receiptKey()), Kind::configuration);
  EXPECT_EQ(textOf(keys.items["receipt-key"]), "too short");
}
