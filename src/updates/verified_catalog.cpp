/*
 * Accepts a signed catalog only after its key, size, signature, fields and targets have been
 * checked, in that order. The signature covers the SHA-256 of the decoded bytes, and the same
 * digest is returned as `payloadHash`.
 */
#include <algorithm>
#include <set>

#include "core/dates.h"
#include "core/record_json.h"
#include "core/update_failure.h"
#include "updates/update_crypto.h"
#include "updates/update_limits.h"

namespace velmor {
namespace {

constexpr std::int64_t kSchema = 2;
constexpr std::size_t kMostTargets = 32;
constexpr auto kFastestClock = std::chrono::seconds(300);

void require(bool holds) {
  if (!holds) throw UpdateFailure(UpdateFailure::Kind::invalidCatalog);
}

void checkFields(const UpdateCatalog& catalog, const UpdateConfiguration& configuration, Clock::Date now) {
  require(catalog.schemaVersion == kSchema && catalog.appId == "law.velmor.app" &&
          catalog.environment == configuration.environment && catalog.channel == configuration.channel &&
          catalog.sequence >= 1 && catalog.targets.size() <= kMostTargets);
  const auto issued = isoDate(catalog.issuedAt);
  // Allows for a local clock that runs behind: a catalog issued 300 seconds ahead passes, one 301
  // seconds ahead fails, as does an unreadable date. Age has no limit here.
  require(issued && *issued <= now + kFastestClock);
}

}  // namespace

UpdateCrypto::VerifiedCatalog UpdateCrypto::verifyCatalog(const SignedUpdateCatalog& signedCatalog,
                                                          const UpdateConfiguration& configuration,
                                                          Clock::Date now) {
  require(configuration.enabled && configuration.keyId() == signedCatalog.keyId);
  // Bounds the text before it is decoded. Base64 turns 3 bytes into 4, so twice the limit has room
  // for the largest payload.
  require(signedCatalog.payloadBase64.size() <= 2 * UpdateLimits::kMaximumMetadataBytes);
  const auto payload = fromBase64(signedCatalog.payloadBase64);
  require(payload && payload->size() <= UpdateLimits::kMaximumMetadataBytes);
  const auto digest = velmor::sha256(*payload);
  // Must stay before the parsing, so that no JSON is read whose signature does not hold.
  verifySignature(digest, signedCatalog.signatureBase64, publicKey(*configuration.publicKeyPEM));

  auto catalog = fromJson<UpdateCatalog>(parseJson(textOf(*payload)));
  checkFields(catalog, configuration, now);
  std::set<std::string> releases;
  for (const UpdateTarget& target : catalog.targets) {
    // Two targets with the same release id make the whole catalog invalid.
    require(releases.insert(target.releaseId).second);
    target.validate();
  }
  return {.catalog = std::move(catalog), .payloadHash = hex(digest)};
}

}  // namespace velmor
