/*
 * Moves the session between its states and keeps memory, the saved session, the active account and
 * the fence in agreement. Restoring reads the saved principal; new tokens pass through
 * `commitTokens`, `adopt` and `admit` before `enterSession` changes the state in memory;
 * `endSession` clears that state first and the saved one afterwards. Steps that wait take a turn
 * from `turns_`, so they do not interleave. The generation can still change while they wait, which
 * is why it is checked again after the waiting.
 */
#include "auth/auth_service.h"

#include <utility>

#include "auth/session_policy.h"
#include "core/notifications.h"
#include "identity/from_keyring.h"
#include "platform/crypto.h"

namespace velmor {

NativeAuthService::NativeAuthService(const Collaborators& with)
    : with_(with),
      saved_(with.keys, with.dataFolder),
      erasures_(with.preferences,
                [this](std::string digest) -> Task<> { co_await removeErased(std::move(digest)); }) {}

std::optional<std::string> NativeAuthService::ownerId() const {
  if (!principal_) return std::nullopt;
  return principal_->userId;
}

// The erasure can become known after the session has ended, so the reason is worked out on
// reading. The first test keeps two empty optionals from counting as a closed account.
SessionEnd NativeAuthService::lastEnd() const {
  return lastOwner_ && lastOwner_ == erasedOwner_ ? SessionEnd::accountClosed : lastEnd_;
}

bool NativeAuthService::mayCommit(std::int64_t generation, bool isNewSignIn) const {
  return AuthSessionPolicy::mayCommit(generation, generation_, locked_, mutation_.now(), isNewSignIn);
}

// Callers that arrive together share one run. `restored_` is set near the end of it, so after a
// failure the next caller tries again.
Task<> NativeAuthService::restoreLaunchState() {
  if (restored_) co_return;
  co_await restoring_.join([this]() -> Task<> { co_await restore(); });
}

Task<> NativeAuthService::restore() {
  const auto turn = co_await turns_.next();
  configuration_ = NativeCognitoConfiguration::load();
  auto saved = co_await saved_.load();
  // The last run ended before this account was fully erased. Setting both owners makes `lastEnd`
  // report a closed account, and the lock keeps the principal from being taken over below.
  if (saved.principal && erasures_.contains(sha256Hex(saved.principal->userId))) {
    lastOwner_ = erasedOwner_ = saved.principal->userId;
    co_await saved_.forget();
    saved.locked = true;
  }
  locked_ = saved.locked;
  identityNeedsReset_ = saved.locked;
  if (!locked_) principal_ = std::move(saved.principal);
  with_.fence.update(generation_, ownerId());
  restored_ = true;
  // Runs on its own, so the launch does not wait for leftover erasures.
  spawnLasting([this]() -> Task<> { co_await erasures_.finishAll(); });
}

Task<NativeSessionSnapshot> NativeAuthService::localSnapshot(bool publish) {
  // In turn, so that it never brings back the account that a sign-in is just replacing.
  const auto turn = co_await turns_.next();
  while (principal_) {
    const auto generation = generation_;
    const auto activated = co_await outcome(fromKeyring(with_.accounts.activateAccount(principal_->userId)));
    // The session changed during the wait, so even a failed activation no longer matters. The loop
    // starts over with the present principal, or leaves as signed out if there is none.
    if (generation != generation_) continue;
    activated.value();
    const NativeSessionSnapshot session{
        .state = "offline", .principal = principal_, .generation = generation_};
    if (publish) changes_.publish(session);
    co_return session;
  }
  co_return signedOut();
}

Task<NativeSessionSnapshot> NativeAuthService::commitTokens(NativeAuthTokens tokens, std::int64_t generation,
                                                            bool isNewSignIn) {
  // On its own, because a cancelled caller must not leave the keyring half written.
  const auto commit = spawnLasting([=, this]() -> Task<NativeSessionSnapshot> {
    const auto turn = co_await turns_.next();
    co_return co_await adopt(tokens, generation, isNewSignIn);
  });
  co_return co_await commit.toEnd();
}

Task<NativeSessionSnapshot> NativeAuthService::adopt(NativeAuthTokens tokens, std::int64_t generation,
                                                     bool isNewSignIn) {
  if (!mayCommit(generation, isNewSignIn)) throw NativeAuthFailure::sessionChanged();
  // A refresh must not swap the user. If the identity client answers for somebody else, it is
  // marked for a reset and the session stays as it was.
  if (!isNewSignIn && principal_ && principal_->userId != tokens.principal.userId) {
    identityNeedsReset_ = true;
    throw NativeAuthFailure::sessionChanged();
  }
  // The failure is kept as a value because C++ does not allow `co_await` in a catch block, and the
  // undoing has to wait.
  const auto admitted = co_await outcome(admit(tokens.principal, generation, isNewSignIn));
  if (!admitted.succeeded()) {
    co_await undoAdmission(tokens.principal);
    std::rethrow_exception(admitted.failure());
  }
  co_return enterSession(tokens, isNewSignIn);
}

/// Everything that can fail comes first, so that the session then changes in one step.
Task<> NativeAuthService::admit(NativePrincipal owner, std::int64_t generation, bool isNewSignIn) {
  const auto digest = sha256Hex(owner.userId);
  // First of all, or a pending erasure of the same account could later delete what this sign-in
  // stores.
  co_await fromKeyring(erasures_.finish(digest));
  co_await fromKeyring(with_.accounts.activateAccount(owner.userId));
  co_await saved_.remember(owner);
  // Sign-outs and erasures can happen during the three waits above, so the check made in `adopt`
  // is repeated.
  if (!mayCommit(generation, isNewSignIn) || erasures_.contains(digest)) {
    throw NativeAuthFailure::sessionChanged();
  }
}

/// Makes the account and the next launch agree again with the session in memory.
Task<> NativeAuthService::undoAdmission(NativePrincipal owner) {
  // After a failed refresh of the current owner the account stays active. After a failed sign-in
  // of somebody else it is deactivated, and the line below saves the earlier principal again, if
  // there is one.
  if (ownerId() != owner.userId) with_.accounts.deactivate();
  // A refusal is already provided for: the next launch signs out first.
  (void)co_await outcome(principal_ ? saved_.remember(*principal_) : saved_.forget());
}

// Contains no `co_await`, so nothing else on the main loop sees a half-changed session.
NativeSessionSnapshot NativeAuthService::enterSession(const NativeAuthTokens& tokens, bool isNewSignIn) {
  principal_ = tokens.principal;
  attributes_ = tokens.attributes;
  latestVerifiedIDToken_ = {principal_->userId, generation_, tokens.idToken};
  locked_ = false;
  with_.fence.update(generation_, ownerId());

  NativeSessionSnapshot session{.state = "offline", .principal = principal_, .generation = generation_};
  // An unknown network counts as available. When it is known to be down, the snapshot goes out
  // without tokens.
  if (networkAvailable_ != false) {
    session.state = "signedIn";
    session.accessToken = tokens.accessToken;
    session.idToken = tokens.idToken;
  }
  if (isNewSignIn) with_.runtime.routeAfterSignIn();
  changes_.publish(session);
  return session;
}

/// Ends the session at once. The returned task then makes it last beyond this run.
Running<> NativeAuthService::endSession(SessionEnd end) {
  const auto owner = ownerId();
  lastOwner_ = owner;
  lastEnd_ = end;
  // The listener gets the generation that ended, everything else the new one. Ending generation 4
  // passes 4 to `sessionEnded`, while the fence and the published snapshot carry 5.
  const auto generation = generation_++;
  locked_ = true;
  identityNeedsReset_ = true;
  principal_.reset();
  attributes_.clear();
  latestVerifiedIDToken_.reset();
  pendingEmail_.reset();
  credentialCache_.reset();
  with_.fence.update(generation_, std::nullopt);
  // Cancelled after the generation has grown, so that `sharedRefresh` can tell its waiting callers
  // that the session changed.
  refresh_.cancel();
  credentialFetch_.cancel();
  std::exchange(signIn_, {}).cancel();

  with_.accounts.deactivate();
  with_.runtime.reset();
  with_.listener.sessionEnded(owner, generation);
  notify(SessionLocked{});
  changes_.publish(signedOut());
  return spawnLasting([this]() -> Task<> {
    // Whoever has the turn may wait for the keyring until the program ends.
    (void)co_await outcome(saved_.doubt());
    const auto turn = co_await turns_.next();
    co_await saved_.forget();
  });
}

}  // namespace velmor
