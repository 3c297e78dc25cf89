// Ending a session on request, and removing an account that the service has erased.
#include <utility>

#include "auth/auth_service.h"
#include "auth/session_policy.h"
#include "core/notifications.h"
#include "platform/crypto.h"

namespace velmor {

Task<NativeSessionSnapshot> NativeAuthService::signOut(bool global, std::string expectedOwnerId,
                                                       std::int64_t expectedGeneration,
                                                       std::optional<std::string> pushInstallationId) {
  if (logout_.now() ||
      !AuthSessionPolicy::matchesExpected(expectedOwnerId, expectedGeneration, ownerId(), generation_)) {
    throw NativeAuthFailure::sessionChanged();
  }
  auto push = NativePushRemoval::context(pushInstallationId, latestVerifiedIDToken_, expectedOwnerId,
                                         expectedGeneration);
  const auto saved = endSession(SessionEnd::byPerson);
  if (push) {
    spawnLasting([push = std::move(*push), http = with_.http]() -> Task<> {
      co_await NativePushRemoval::remove(push, http);
    });
  }
  // The caller may belong to the session that just ended.
  const auto rest = spawnLasting([this, global, saved, span = logout_.begin()]() -> Task<> {
    co_await mutation_.over();
    const auto left = co_await outcome(with_.identity.signOut(global));
    if (left.succeeded()) identityNeedsReset_ = !configured_;
    co_await saved.toEnd();
    left.value();
  });
  co_await rest;
  co_return signedOut();
}

Task<> NativeAuthService::eraseAccount(std::string ownerId) {
  const auto erasure = spawnLasting([this, ownerId]() -> Task<> { co_await erase(ownerId); });
  co_await erasure;
}

Task<> NativeAuthService::erase(std::string owner) {
  erasedOwner_ = owner;
  // First of all, so that the next launch goes on if this one ends in between.
  (void)co_await outcome(erasures_.add(sha256Hex(owner)));
  (void)co_await outcome(restoreLaunchState());
  if (ownerId() == owner) (void)co_await outcome(signOut(false, owner, generation_));
  notify(AccountErased{owner});
  co_await erasures_.finishAll();
}

Task<> NativeAuthService::removeErased(std::string digest) {
  // A session that ended by itself leaves its refresh token. Everybody's lies in one item that names no
  // owner, so it goes only while it can be nobody else's.
  const bool isFree = locked_ && !pendingEmail_ && !mutation_.now() && !logout_.now();
  Outcome<void> token = std::monostate{};
  if (isFree) token = co_await outcome(configureIdentityClient());
  co_await with_.listener.removeAccount(std::move(digest));
  token.value();
}

}  // namespace velmor
