#include <chrono>
#include <utility>

#include "core/dates.h"
#include "core/decimal_number.h"
#include "core/identifiers.h"
#include "core/record_json.h"
#include "core/text.h"
#include "core/update_failure.h"
#include "updates/update_crypto.h"
#include "updates/update_http.h"
#include "updates/update_limits.h"

namespace velmor {
namespace {

using Kind = UpdateFailure::Kind;

constexpr auto kFurthestExpiry = std::chrono::seconds(600);
constexpr std::size_t kChallengeBytes = 32;

struct UpdateChallenge {
  std::string challengeId;
  std::string challenge;
  std::string expiresAt;

  void validate(Clock::Date now) const {
    const auto expiry = isoDate(expiresAt);
    const auto length = characterCount(challengeId);
    if (length < 16 || length > 128 || fromBase64(challenge).value_or(Bytes()).size() != kChallengeBytes ||
        !expiry || *expiry <= now || *expiry > now + kFurthestExpiry) {
      throw UpdateFailure(Kind::invalidAttestation);
    }
  }
};

}  // namespace

/// Sends the fields with a proof that this installation means exactly them, now.
Task<Json> UpdateHTTP::proved(std::string purpose, Call call, Json fields,
                              UpdateInstallationIdentity identity, UpdateAuthorization authorization) {
  auto envelope = co_await envelopeFor(purpose, call, fields, identity, authorization);
  auto answer = co_await outcome(post(call, std::move(envelope), authorization));
  const bool isRefused = UpdateFailure::kindOf(answer.failure()) == Kind::invalidAttestation;
  if (purpose != "rebind" || !isRefused) co_return std::move(answer).value();
  // A keyring that was restored from a backup has an older counter than the service remembers.
  co_await with_.installation.raiseCounter(std::chrono::system_clock::to_time_t(with_.clock.date()));
  envelope =
      co_await envelopeFor(std::move(purpose), call, std::move(fields), std::move(identity), authorization);
  co_return co_await post(call, std::move(envelope), std::move(authorization));
}

Task<Json> UpdateHTTP::envelopeFor(std::string purpose, Call call, Json fields,
                                   UpdateInstallationIdentity identity, UpdateAuthorization authorization) {
  const auto challenge = fromJson<UpdateChallenge>(
      co_await post({.operation = "challenges", .live = call.live},
                    {{"installationId", identity.installationId}, {"purpose", purpose}}, authorization));
  challenge.validate(with_.clock.date());

  const auto payload = fields.dump();
  const auto digest = UpdateCrypto::proofDigest(purpose, identity.installationId, challenge.challengeId,
                                                challenge.challenge, payload);
  Json envelope = {{"installationId", identity.installationId},
                   {"challengeId", challenge.challengeId},
                   {"payloadBase64", base64(viewOf(payload))}};
  if (purpose == "register") {
    envelope["attestation"] = base64(co_await with_.installation.attestation(identity.keyId, digest));
    // Whatever becomes of the request, the service may know the key from now on.
    co_await with_.installation.markAttested();
  } else {
    envelope["assertion"] = base64(co_await with_.installation.assertion(identity.keyId, digest));
  }
  co_return envelope;
}

Task<UpdateInstallationIdentity> UpdateHTTP::ensureRegistration(UpdateAuthorization authorization,
                                                                std::string nativeBuild) {
  const auto turn = co_await turns_.next();
  const auto build = decimalNumber(nativeBuild).value_or(0);
  if (build < 1) throw UpdateFailure(Kind::configuration);
  auto first = co_await outcome(registerInstallation(authorization, build));
  const auto failure = UpdateFailure::kindOf(first.failure());
  const bool keyLost = failure == Kind::nativeKeyUnavailable;
  const bool neverRegistered =
      failure == Kind::installationUnknown && !(co_await with_.installation.identity()).registeredOwnerId;
  if (!keyLost && !neverRegistered) co_return std::move(first).value();

  co_await with_.installation.resetAttestation();
  forgetRegistration();
  co_return co_await registerInstallation(authorization, build);
}

Task<UpdateInstallationIdentity> UpdateHTTP::registerInstallation(UpdateAuthorization authorization,
                                                                  std::int64_t nativeBuild) {
  const auto identity = co_await with_.installation.identity();
  if (registration_ && registration_->authorization.ownerId == authorization.ownerId &&
      registration_->authorization.generation == authorization.generation) {
    co_return identity;
  }
  const bool isKnown = identity.registeredOwnerId || identity.wasAttested.value_or(false);
  const Json answer = co_await proved(isKnown ? "rebind" : "register",
                                      {.operation = isKnown ? "rebind" : "installations", .mayCreate = true},
                                      {{"bridgeVersion", configuration_.bridgeVersion},
                                       {"bundleId", "law.velmor.desktop"},
                                       {"capabilities", configuration_.capabilities},
                                       {"keyId", identity.keyId},
                                       {"nativeBuild", nativeBuild},
                                       {"proofType", "desktop-key-v1"}},
                                      identity, authorization);
  if (answer.at("installationId").get<std::string>() != identity.installationId) {
    throw UpdateFailure(Kind::invalidAttestation);
  }
  co_await requireAuthorization(authorization);
  co_await with_.installation.markRegistered(authorization.ownerId, authorization.generation);
  registration_ = {.authorization = authorization, .installation = identity, .registrationEpoch = newUuid()};
  with_.removalContexts.store(*registration_);
  co_return co_await with_.installation.identity();
}

void UpdateHTTP::forgetRegistration() {
  if (!registration_) return;
  with_.removalContexts.discard(registration_->registrationEpoch);
  registration_.reset();
}

Task<Json> UpdateHTTP::signedPost(std::string purpose, Call call, Json fields,
                                  UpdateAuthorization authorization) {
  const auto turn = co_await turns_.next();
  co_await requireAuthorization(authorization);
  const auto identity = co_await outcome(with_.installation.identity());
  auto answer = identity.succeeded() ? co_await outcome(proved(std::move(purpose), call, std::move(fields),
                                                               identity.value(), authorization))
                                     : Outcome<Json>(identity.failure());
  if (UpdateFailure::kindOf(answer.failure()) == Kind::nativeKeyUnavailable) {
    // The next check registers anew.
    co_await with_.installation.resetAttestation();
    forgetRegistration();
  }
  co_return std::move(answer).value();
}

Task<> UpdateHTTP::removeInstallation(UpdateRemovalContext context) {
  const auto turn = co_await turns_.next();
  if (!registration_ || registration_->registrationEpoch != context.registrationEpoch) co_return;
  forgetRegistration();
  co_await outcome(proved("remove", {.operation = "remove", .live = false}, Json::object(),
                          context.installation, context.authorization));
}

Task<> UpdateHTTP::unregister(UpdateAuthorization authorization) {
  co_await signedPost("remove", {.operation = "remove", .maximumBytes = UpdateLimits::kMaximumMetadataBytes},
                      Json::object(), authorization);
  forgetRegistration();
}

}  // namespace velmor
