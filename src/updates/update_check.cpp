/*
 * Carries out one check for a newer web build, from the account's authorization to a staged
 * release. The authorization and the installation are obtained first, because the later steps use
 * them for requests and for the binding of the release. Then the catalog names a target, whose
 * archive is fetched in ranges into the store, verified and committed, unless the store already
 * has the release. After long waits the authorization is asked for again, so that work begun for
 * one session is not finished under another. Failures leave as exceptions, except those of the
 * event upload.
 */
#include "updates/update_check.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "core/dates.h"
#include "core/text.h"
#include "core/update_failure.h"
#include "updates/update_crypto.h"
#include "updates/update_launch_policy.h"
#include "updates/update_log.h"
#include "updates/update_sequence.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

constexpr std::size_t kEventsAtOnce = 20;
/// Less would not last for a range.
constexpr auto kShortestGrant = 15s;

void require(bool holds, UpdateFailure::Kind otherwise) {
  if (!holds) throw UpdateFailure(otherwise);
}

// A date that cannot be read counts as run out. With 15 seconds left the grant is still used, with
// 14 a new one is requested.
bool lasts(const UpdateDownloadGrant& grant, Clock::Date now) {
  const auto end = isoDate(grant.expiresAt);
  return end && *end - now >= kShortestGrant;
}

// The releases that the state still refers to, which beginDownload hands to the store as those to
// keep. One that is both active and last good appears once.
std::set<std::string> releasesIn(const UpdatePersistentState& state) {
  std::set<std::string> named;
  for (const auto& release : {state.active, state.lastGood, state.previousGood, state.staged}) {
    if (release) named.insert(*release);
  }
  return named;
}

}  // namespace

// Sends the events of this account and installation in batches: 45 of them go as 20, 20 and 5. The
// first batch that fails ends the upload without an error, and the unsent events stay in the
// ledger for another time. Events of other accounts are left alone.
Task<> uploadPendingEvents(UpdateHTTP& http, UpdateLedger& ledger, UpdateAuthorization authorization,
                           std::string installationId) {
  const auto isOurs = [&](const UpdateEvent& event) {
    return event.ownerId == authorization.ownerId && event.installationId == installationId;
  };
  // A copy, because the ledger's own list shrinks between the batches.
  std::vector<UpdateEvent> events;
  std::ranges::copy_if(ledger.state().events, std::back_inserter(events), isOurs);
  for (std::size_t sent = 0; sent < events.size(); sent += kEventsAtOnce) {
    const auto end = std::min(sent + kEventsAtOnce, events.size());
    const std::vector batch(events.begin() + static_cast<std::ptrdiff_t>(sent),
                            events.begin() + static_cast<std::ptrdiff_t>(end));
    const auto taken = co_await outcome(http.sendEvents(batch, authorization));
    if (!taken.succeeded()) co_return;
    // Only the ids that the service has returned are removed, so an event that it did not take
    // remains.
    co_await outcome(ledger.change([ids = taken.value()](UpdatePersistentState& state) {
      std::erase_if(state.events, [&](const UpdateEvent& event) { return ids.contains(event.id); });
    }));
  }
}

Task<> UpdateCheck::run(std::optional<NativeAuthSessionFence::Authorization> expected) {
  authorization_ = co_await with_.http.authorization();
  // A check that a page asked for must run under the session that asked. Without an expected
  // session, whichever is signed in will do.
  require(!expected || (expected->ownerId == authorization_.ownerId &&
                        expected->generation == authorization_.generation),
          UpdateFailure::Kind::accountChanged);
  installation_ = co_await with_.http.ensureRegistration(authorization_, nativeBuild_);
  co_await uploadPendingEvents(with_.http, with_.ledger, authorization_, installation_.installationId);

  const auto target = co_await newerTarget();
  if (!target) co_return;
  with_.onState("downloading");
  const auto stored = co_await outcome(with_.ledger.run(
      [id = target->releaseId, build = buildNumber(nativeBuild_), configuration = with_.configuration](
          const UpdateStore& store) { return store.verifiedRelease(id, build, configuration); }));
  // Whatever made the stored copy unusable, or its absence, is answered in the same way, by
  // fetching the release.
  if (!stored.succeeded()) co_await fetch(*target);
  co_await with_.http.requireAuthorization(authorization_);
  co_await stage(target->releaseId);
}

// Gives none when the chosen release is already active or staged, and throws when no target fits
// or the chosen one is blocked.
Task<std::optional<UpdateTarget>> UpdateCheck::newerTarget() {
  const auto& configuration = with_.configuration;
  const auto offered = co_await with_.http.checkCatalog(authorization_, nativeBuild_, activeRelease_);
  const auto verified = co_await onWorker([offered, configuration, now = with_.clock.date()] {
    return UpdateCrypto::verifyCatalog(offered, configuration, now);
  });
  co_await with_.http.requireAuthorization(authorization_);
  const auto& catalog = verified.catalog;
  // Comes after the verification, so that the sequence of a catalog that fails it is not taken
  // over. The last argument gives each pair of environment and channel a name of its own, such as
  // "test-beta".
  co_await acceptSequence(with_.keychain, catalog.sequence, verified.payloadHash,
                          configuration.environment + "-" + configuration.channel);

  const auto build = buildNumber(nativeBuild_);
  const auto fits = [&](const UpdateTarget& each) { return each.isCompatible(build, configuration); };
  // The first target that fits wins, so the order of the catalog decides.
  const auto target = std::ranges::find_if(catalog.targets, fits);
  const auto& state = with_.ledger.state();
  // If this holds, some target fits, so the search above has found one and the condition below may
  // look into it.
  const bool isStillOffered = std::ranges::any_of(catalog.targets, [&](const UpdateTarget& each) {
    return each.releaseId == state.staged && fits(each);
  });
  // A newer one takes its place only once it is here.
  if (state.staged && (!isStillOffered || target->releaseId == activeRelease_)) {
    // Also when the catalog goes back: if B is staged but the first fitting target is the active
    // A, B is dropped and the check ends without a download.
    co_await with_.ledger.change(&UpdateLaunchPolicy::unstage);
  }
  if (target == catalog.targets.end()) {
    // On build 10, one target that needs at least 12 is enough to report the program as outdated.
    const bool isTooOld = std::ranges::any_of(
        catalog.targets, [build](const UpdateTarget& each) { return each.minNativeBuild > build; });
    throw UpdateFailure(isTooOld ? UpdateFailure::Kind::outdated : UpdateFailure::Kind::incompatible);
  }
  // A blocked release ends the check; no later target of the catalog is tried in its place.
  require(std::ranges::count(state.blocked, target->releaseId) == 0, UpdateFailure::Kind::startupFailed);
  if (target->releaseId == activeRelease_ || target->releaseId == state.staged) co_return std::nullopt;
  co_return *target;
}

Task<> UpdateCheck::fetch(UpdateTarget target) {
  const auto kept = co_await beginDownload(target);
  // Kept as an outcome, because the failure decides whether a second attempt follows. A download
  // that began at zero gets none.
  auto fetched = co_await outcome(fetchFrom(target, kept));
  // The earlier download may have been given wrong bytes before it was cut off.
  if (kept > 0 && UpdateFailure::kindOf(fetched.failure()) == UpdateFailure::Kind::corruptArchive) {
    with_.onState("downloading");
    fetched = co_await outcome(fetchFrom(target, co_await beginDownload(target)));
  }
  // Throws the failure of the last attempt, if there was one.
  fetched.value();
}

/// How much of the archive is there already.
Task<std::int64_t> UpdateCheck::beginDownload(UpdateTarget target) {
  co_return co_await with_.ledger.run([target, key = with_.configuration.keyId().value_or(""),
                                       keeping = releasesIn(with_.ledger.state())](UpdateStore& store) {
    return store.beginDownload(target, key, keeping);
  });
}

Task<> UpdateCheck::fetchFrom(UpdateTarget target, std::int64_t offset) {
  co_await download(target, offset);
  co_await with_.http.requireAuthorization(authorization_);
  with_.onState("verifying");
  co_await verify(target);
}

// Fetches what lies after the offset. With 100 of 250 bytes present and chunks of 64, the ranges
// end at 164, 228 and 250.
Task<> UpdateCheck::download(UpdateTarget target, std::int64_t offset) {
  // Also for an archive that is complete: the service may have withdrawn the release.
  auto grant = co_await grantFor(target);
  while (offset < target.archiveBytes) {
    if (!lasts(grant, with_.clock.date())) grant = co_await grantFor(target);
    // Worked out after the renewal above, since the chunk size belongs to the grant.
    const auto length = std::min(target.archiveBytes - offset, grant.chunkBytes);
    auto range = co_await outcome(with_.http.downloadRange(grant, offset, length, authorization_));
    // The service may see the grant as expired although the clock here does not. One new grant is
    // tried for the same range; a second refusal fails the download.
    if (UpdateFailure::kindOf(range.failure()) == UpdateFailure::Kind::expired) {
      grant = co_await grantFor(target);
      range = co_await outcome(with_.http.downloadRange(grant, offset, length, authorization_));
    }
    auto bytes = std::move(range).value();
    // Asked before the bytes are stored, so that nothing is appended once the session has changed.
    co_await with_.http.requireAuthorization(authorization_);
    co_await with_.ledger.run(
        [id = target.releaseId, bytes = std::move(bytes)](UpdateStore& store) { store.append(id, bytes); });
    // Advances by the length asked for, which relies on downloadRange giving exactly that many
    // bytes or failing.
    offset += length;
  }
}

Task<UpdateDownloadGrant> UpdateCheck::grantFor(UpdateTarget target) {
  auto grant = co_await with_.http.requestGrant(target.releaseId, authorization_);
  // The size in the verified catalog counts; a grant that names another one is refused before any
  // range is requested.
  require(grant.archiveBytes == target.archiveBytes, UpdateFailure::Kind::transport);
  co_return grant;
}

Task<> UpdateCheck::verify(UpdateTarget target) {
  // Taken here because the work given to the ledger is a plain function and cannot await it.
  const auto stop = co_await currentStop();
  co_await with_.ledger.run([target, pem = with_.configuration.publicKeyPEM.value_or(""), stop](
                                UpdateStore& store) { store.extract(target, pem, logArchivePhase, stop); });
  co_await with_.http.requireAuthorization(authorization_);
  // Separate from the extraction, so that a change of account in between leaves the release
  // uncommitted.
  co_await with_.ledger.run([target, key = with_.configuration.keyId().value_or("")](UpdateStore& store) {
    store.commitDownload(target, key);
  });
}

Task<> UpdateCheck::stage(std::string releaseId) {
  // One change for all of it, so that the staged release and its binding belong together. The
  // binding names the account, session and installation that the release was verified for, and the
  // event is recorded with it.
  co_await with_.ledger.change([this, releaseId](UpdatePersistentState& state) {
    const UpdateLaunchAttempt binding{.releaseId = releaseId,
                                      .nativeBuild = nativeBuild_,
                                      .ownerId = authorization_.ownerId,
                                      .authGeneration = authorization_.generation,
                                      .installationId = installation_.installationId};
    state.staged = releaseId;
    state.stagedBinding = binding;
    state.lastFailure.reset();
    UpdateLaunchPolicy::record(state, binding, "verified", with_.clock.date());
  });
}

}  // namespace velmor
