// Signing in, one attempt at a time, and what a signed-in person does to the account.
#include <utility>

#include "auth/auth_service.h"
#include "auth/session_policy.h"
#include "identity/input_policy.h"
#include "identity/ui_error.h"

namespace velmor {

Task<NativeSessionSnapshot> NativeAuthService::signIn(NativeSignInProvider provider,
                                                      std::optional<std::string> loginHint,
                                                      Ref<GtkWindow> presenter) {
  const auto hint = NativeAuthInputPolicy::loginHint(loginHint, provider);
  co_await logout_.over();
  const auto progress = co_await attempt([=, this]() -> Task<EmailProgress> {
    const auto generation = co_await beginAuthMutation();
    co_await with_.identity.signInWithWebUI(provider, *configuration_, presenter, hint);
    co_return co_await adoptNewUser(generation);
  });
  // The steps above return what `adoptNewUser` gives, which is a session and not a challenge, so
  // this `get` finds its type.
  co_return std::get<NativeSessionSnapshot>(progress);
}

Task<NativeAuthService::EmailProgress> NativeAuthService::signIn(std::string email, std::string password,
                                                                 std::string flowID) {
  co_await logout_.over();
  co_return co_await attempt([=, this]() -> Task<EmailProgress> {
    const auto generation = co_await beginAuthMutation();
    auto result = co_await with_.identity.signIn(email, password, *configuration_);
    co_return co_await finishSignIn(std::move(result), flowID, generation);
  });
}

Task<NativeAuthService::EmailProgress> NativeAuthService::confirmSignIn(
    std::string challengeResponse, std::map<std::string, std::string> attributes, std::string flowID) {
  co_await logout_.over();
  // The answer must come from the form that got the challenge, and no other attempt may be
  // running.
  if (!pendingEmail_ || pendingEmail_->flowID != flowID || mutation_.now()) {
    throw NativeAuthUIError("ChallengeExpired");
  }
  // A copy, because `cancelPendingSignIn` may drop the original while the answer is on its way.
  const auto challenge = pendingEmail_->challenge;
  // The answer continues the sign-in that brought the challenge, so it keeps that generation
  // instead of starting a new one. A sign-out in between makes it outdated.
  co_return co_await attempt([=, this, generation = generation_]() -> Task<EmailProgress> {
    auto result =
        co_await with_.identity.confirmSignIn(challenge, challengeResponse, attributes, *configuration_);
    co_return co_await finishSignIn(std::move(result), flowID, generation);
  });
}

void NativeAuthService::cancelPendingSignIn(const std::string& flowID) {
  // A form that closes late must not drop the challenge of a newer one.
  if (pendingEmail_ && pendingEmail_->flowID == flowID) pendingEmail_.reset();
}

Task<NativeAuthService::EmailProgress> NativeAuthService::attempt(AsyncFunction<EmailProgress()> steps) {
  if (mutation_.now()) throw NativeAuthFailure::busy();
  OfflineKeychain::allowPrompt();
  // The work owns the span, so `mutation_` lasts as long as the steps themselves and other reads
  // and attempts see it until then.
  const Part<EmailProgress> work(
      [this, steps = std::move(steps), span = mutation_.begin()]() -> Task<EmailProgress> {
        auto progress = co_await outcome(steps());
        if (progress.succeeded()) co_return std::move(progress).value();
        const bool cancelled = (co_await currentStop()).stop_requested();
        // The identity client may have got further than its cancelled caller knows.
        if (cancelled) identityNeedsReset_ = true;
        // Spawned separately, because this work may itself be cancelled and could not wait for the
        // cleaning up.
        if (identityNeedsReset_) spawn([this]() -> Task<> { co_await configureIdentityClient(); });
        co_return std::move(progress).value();
      });
  signIn_ = work;  // So that a sign-out can end it as well.
  try {
    // When the work was cancelled from `endSession`, the waiting caller gets `sessionChanged`
    // instead of a bare cancellation.
    co_return co_await work;
  } catch (...) {
    // Only a sign-out cancels an attempt that somebody still waits for.
    if (work.cancelled()) throw NativeAuthFailure::sessionChanged();
    throw;
  }
}

// Does what can fail early, such as restoring, the network check and the first setup, before the
// generation grows. Up to that point a refusal leaves the current session, its refreshes and its
// caches untouched.
Task<std::int64_t> NativeAuthService::beginAuthMutation() {
  co_await restoreLaunchState();
  if (networkAvailable_ == false) throw NativeAuthFailure::offline();
  co_await configureIdentityClient();
  co_await stopIfCancelled();

  // From here on results awaited under the older generation are refused: if it was 4, the attempt
  // runs as 5 and a refresh begun under 4 can no longer commit.
  const auto generation = ++generation_;
  pendingEmail_.reset();
  latestVerifiedIDToken_.reset();
  credentialCache_.reset();
  // The former owner stays in the fence with the new generation, since `principal_` is replaced
  // only when `enterSession` runs.
  with_.fence.update(generation, ownerId());
  refresh_.cancel();
  credentialFetch_.cancel();
  with_.runtime.setReady(false);
  with_.runtime.forgetConnections();
  with_.listener.signInBegan();

  // The new sign-in must not start from the user before it. While locked, that user is gone already.
  identityNeedsReset_ = !locked_;
  // The second setup runs under the new generation. It signs the former user out of the identity
  // client but leaves `principal_` alone, so a failed attempt does not by itself end the session.
  co_await configureIdentityClient();
  co_return generation;
}

Task<NativeAuthService::EmailProgress> NativeAuthService::finishSignIn(NativeAuthSignInResult result,
                                                                       std::string flowID,
                                                                       std::int64_t generation) {
  // Either the user is complete and is adopted, or a challenge is kept for `confirmSignIn`.
  if (result.signedIn()) co_return co_await adoptNewUser(generation);
  co_await stopIfCancelled();
  // Without this check a sign-out during the request would be followed by a challenge from the
  // ended attempt.
  if (!mayCommit(generation, true)) throw NativeAuthFailure::sessionChanged();
  pendingEmail_ = {std::move(flowID), *result.challenge};
  co_return *result.challenge;
}

Task<NativeSessionSnapshot> NativeAuthService::adoptNewUser(std::int64_t generation) {
  const auto session = co_await outcome(readNewUser(generation));
  // The identity client already has the new user, but the session did not take them. The flag
  // makes `attempt` start the reset, and later reads do not pick that user up.
  if (!session.succeeded()) identityNeedsReset_ = true;
  co_return session.value();
}

Task<NativeSessionSnapshot> NativeAuthService::readNewUser(std::int64_t generation) {
  const auto tokens = co_await with_.identity.fetchTokens(false);
  if (!tokens) throw NativeAuthFailure::signedOut();
  // The last point at which cancelling stops the sign-in; `commitTokens` then runs to its end
  // whatever the caller does.
  co_await stopIfCancelled();
  // While a challenge is pending, `getSession` answers from the remembered user, so it must be
  // gone once the sign-in is complete.
  pendingEmail_.reset();
  co_return co_await commitTokens(*tokens, generation, true);
}

Task<NativeSessionSnapshot> NativeAuthService::changePassword(std::string oldPassword,
                                                              std::string newPassword) {
  const auto session = co_await signedInSession();
  bool isRefused = false;
  try {
    co_await with_.identity.updatePassword(std::move(oldPassword), std::move(newPassword), *configuration_);
  } catch (const NativeAuthUIError& refusal) {
    // Just noted here, because the forced refresh below has to be awaited and a catch block cannot
    // do that.
    isRefused = refusal.code() == "CurrentPasswordIncorrect";
    if (!isRefused) throw;
  }
  // If the session turns out to be over, the refresh throws its own error, and the person is not
  // told that the password was wrong.
  if (isRefused) {
    // The right one is refused as well once the session has ended elsewhere.
    (void)co_await signedInSession(true);
    throw NativeAuthUIError("CurrentPasswordIncorrect");
  }
  // The password has changed by now, but the session it was changed for is no longer the current
  // one.
  if (session.generation != generation_) throw NativeAuthFailure::sessionChanged();
  co_return session;
}

Task<Ongoing::Span> NativeAuthService::beginOwnerOperation(std::string expectedOwnerId,
                                                           std::int64_t expectedGeneration) {
  // The expected session is compared again after each wait, since a sign-in that has just finished
  // may have replaced the owner.
  for (;;) {
    co_await logout_.over();
    if (!AuthSessionPolicy::matchesExpected(expectedOwnerId, expectedGeneration, ownerId(), generation_)) {
      throw NativeAuthFailure::sessionChanged();
    }
    // There is no wait between the test and `begin`, so two callers on the main loop cannot both
    // get a span.
    if (!mutation_.now()) co_return mutation_.begin();
    co_await mutation_.over();
  }
}

}  // namespace velmor
