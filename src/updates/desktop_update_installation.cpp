/*
 * Gives this installation an identity tied to a signing key, and makes numbered, signed proofs
 * with that key. Key, identity and counter are separate keychain records, so an operation that
 * spans them takes a turn first, then gets the key, then the identity that fits it. The helpers
 * that load and store expect their caller to hold the turn. `proof` and `change` take one
 * themselves and must not be called from within another.
 */
#include "updates/desktop_update_installation.h"

#include <algorithm>
#include <utility>

#include "core/decimal_number.h"
#include "core/identifiers.h"
#include "core/record_json.h"
#include "core/text.h"
#include "core/update_failure.h"

namespace velmor {
namespace {

constexpr auto kKey = "desktop-signing-key";
constexpr auto kCounter = "desktop-counter";
constexpr auto kIdentity = "installation";
constexpr auto kProofType = "desktop-key-v1";
/// Above it, readers of JSON no longer tell one number from the next.
constexpr std::int64_t kLastCounter = 9'007'199'254'740'990;

/// `enclave` marks keys that only the hardware which made them can use; there are none here.
struct StoredKey {
  bool enclave = false;
  std::string representation;
};

UpdateFailure unusable() { return UpdateFailure::Kind::nativeKeyUnavailable; }

std::string keyIdOf(const DeviceKey& key) { return base64(sha256(key.publicKey())); }

/// The digest, and the counter with its highest byte first.
Bytes messageOf(const Digest& digest, std::int64_t counter) {
  // Counter 258 adds six zero bytes, then 1 and 2, to the 32 of the digest. Whoever verifies a
  // proof has to build the same 40 bytes.
  Bytes message(digest.begin(), digest.end());
  for (int shift = 56; shift >= 0; shift -= 8) message.push_back(static_cast<std::uint8_t>(counter >> shift));
  return message;
}

}  // namespace

// Replaces whatever key is stored, after which an identity with the old key id no longer fits. The
// key is given out after it is stored, so a failed store cannot leave an identity tied to a lost
// key.
Task<DeviceKey> DesktopUpdateInstallation::newKey() {
  auto made = DeviceKey::random();
  co_await keychain_.store(
      bytesOf(jsonText(StoredKey{.representation = base64(made.secret())}, DateForm::iso)), kKey);
  co_return made;
}

Task<DeviceKey> DesktopUpdateInstallation::key() {
  const auto stored = co_await keychain_.load(kKey);
  // Just an absent key leads to a new one. A damaged record throws instead, as a new key would
  // silently cut off the stored identity.
  if (!stored) co_return co_await newKey();
  try {
    const auto record = fromJson<StoredKey>(parseJson(textOf(*stored)));
    if (record.enclave) throw unusable();
    // Text that is not Base64 becomes an empty secret, which `DeviceKey` refuses with
    // `std::invalid_argument`, so it ends in the same failure as a number out of range.
    co_return DeviceKey(fromBase64(record.representation).value_or(Bytes()));
  } catch (const Json::exception&) {
    throw unusable();
  } catch (const std::invalid_argument&) {
    throw unusable();
  }
}

/// None when there is no identity yet. Throws `nativeKeyUnavailable` for one that belongs to another key, or
/// whose counter is lost: the service takes no proof that begins to count anew.
Task<std::optional<UpdateInstallationIdentity>> DesktopUpdateInstallation::fittingIdentity(
    const DeviceKey& key) {
  const auto stored = co_await keychain_.load(kIdentity);
  if (!stored) co_return std::nullopt;
  try {
    auto identity = fromJson<UpdateInstallationIdentity>(parseJson(textOf(*stored)));
    if (identity.keyId != keyIdOf(key) || !isUuid(identity.installationId)) throw unusable();
    // Before the first accepted proof a missing counter is normal, and counting starts at 1.
    const bool hasProved = identity.wasAttested.value_or(false);
    if (hasProved && !co_await keychain_.load(kCounter)) throw unusable();
    co_return identity;
  } catch (const Json::exception&) {
    throw unusable();
  }
}

// Makes an identity just when none is stored. A failure of `fittingIdentity` passes through, so an
// identity that does not fit is not overwritten here.
Task<UpdateInstallationIdentity> DesktopUpdateInstallation::identityOf(const DeviceKey& key) {
  if (auto stored = co_await fittingIdentity(key)) co_return std::move(*stored);
  UpdateInstallationIdentity made{.installationId = asciiLowerCased(newUuid()), .keyId = keyIdOf(key)};
  co_await save(made);
  co_return made;
}

Task<> DesktopUpdateInstallation::save(UpdateInstallationIdentity identity) {
  co_await keychain_.store(bytesOf(jsonText(identity, DateForm::iso)), kIdentity);
}

/// Of the latest proof.
Task<std::int64_t> DesktopUpdateInstallation::counter() {
  const auto stored = co_await keychain_.load(kCounter);
  co_return std::max<std::int64_t>(stored ? decimalNumber(textOf(*stored)).value_or(0) : 0, 0);
}

/// It is taken before anything is signed with it, so that no two proofs ever carry the same.
Task<std::int64_t> DesktopUpdateInstallation::nextCounter() {
  const auto last = co_await counter();
  // The limit itself can still be given out, when the last one was one below it; after that each
  // attempt throws.
  if (last >= kLastCounter) throw UpdateFailure(UpdateFailure::Kind::invalidAttestation);
  const auto next = last + 1;
  // If signing fails later, this number stays used and the next proof skips it.
  co_await keychain_.store(bytesOf(std::to_string(next)), kCounter);
  co_return next;
}

Task<UpdateInstallationIdentity> DesktopUpdateInstallation::identity() {
  const auto turn = co_await turns_.next();
  const auto key = co_await this->key();
  co_return co_await identityOf(key);
}

Task<Bytes> DesktopUpdateInstallation::attestation(std::string keyId, Digest digest) {
  co_return co_await proof(std::move(keyId), digest, true);
}

Task<Bytes> DesktopUpdateInstallation::assertion(std::string keyId, Digest digest) {
  co_return co_await proof(std::move(keyId), digest, false);
}

Task<> DesktopUpdateInstallation::raiseCounter(std::int64_t least) {
  const auto turn = co_await turns_.next();
  // The counter can rise but not fall. From 5, a `least` of 9 makes the next proof carry 10, while
  // a `least` of 3 changes nothing.
  if (co_await counter() < least) co_await keychain_.store(bytesOf(std::to_string(least)), kCounter);
}

Task<Bytes> DesktopUpdateInstallation::proof(std::string keyId, Digest digest, bool withPublicKey) {
  const auto turn = co_await turns_.next();
  const auto key = co_await this->key();
  const auto identity = co_await identityOf(key);
  // Comes before `nextCounter`, so a request for another key uses up no number.
  if (keyId != identity.keyId) throw UpdateFailure(UpdateFailure::Kind::invalidAttestation);

  const auto counter = co_await nextCounter();
  Json document = {{"type", kProofType},
                   {"counter", counter},
                   {"signatureBase64", base64(key.sign(messageOf(digest, counter)))}};
  // An assertion goes without it, so its receiver must already know the key.
  if (withPublicKey) document["publicKeyBase64"] = base64(key.publicKey());
  co_return bytesOf(document.dump());
}

Task<> DesktopUpdateInstallation::change(std::function<void(UpdateInstallationIdentity&)> change) {
  const auto turn = co_await turns_.next();
  const auto key = co_await this->key();
  auto identity = co_await identityOf(key);
  change(identity);
  co_await save(std::move(identity));
}

Task<> DesktopUpdateInstallation::markRegistered(std::string ownerId, std::int64_t generation) {
  // Capturing by reference works because this coroutine's frame keeps both arguments until the
  // awaited `change` is done.
  co_await change([&](UpdateInstallationIdentity& identity) {
    identity.registeredOwnerId = ownerId;
    identity.registeredGeneration = generation;
    // From now on `fittingIdentity` treats a missing counter as a failure.
    identity.wasAttested = true;
  });
}

Task<> DesktopUpdateInstallation::markAttested() {
  co_await change([](UpdateInstallationIdentity& identity) { identity.wasAttested = true; });
}

// Starts over with an identity that has no registration. A fitting one keeps its id and key, a
// missing one gets a new id for the present key, and one that does not fit gets a new id and a new
// key. The counter is left alone, so numbers go on rising.
Task<> DesktopUpdateInstallation::resetAttestation() {
  const auto turn = co_await turns_.next();
  const auto key = co_await this->key();
  const auto stored = co_await outcome(fittingIdentity(key));
  // Other failures do not count as a misfit, so a keychain that merely could not be read does not
  // cost the installation its key.
  const bool fits = UpdateFailure::kindOf(stored.failure()) != UpdateFailure::Kind::nativeKeyUnavailable;
  const auto old = fits ? stored.value() : std::nullopt;
  co_await save({.installationId = old ? old->installationId : asciiLowerCased(newUuid()),
                 .keyId = keyIdOf(fits ? key : co_await newKey()),
                 .wasAttested = false});
}

Task<Json> DesktopUpdateInstallation::enrollmentRecord() {
  const auto turn = co_await turns_.next();
  const auto key = co_await this->key();
  const auto identity = co_await identityOf(key);
  // `keyId` and `publicKeySHA256` are the same digest, once in Base64 and once in hex.
  co_return {{"version", 1},
             {"installationId", identity.installationId},
             {"keyId", identity.keyId},
             {"publicKeyBase64", base64(key.publicKey())},
             {"publicKeySHA256", hex(sha256(key.publicKey()))},
             {"proofType", kProofType}};
}

}  // namespace velmor
