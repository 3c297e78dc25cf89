// Reading the session: what the remembered user, the network and the identity client make of it.
#include <algorithm>
#include <utility>

#include "auth/auth_service.h"
#include "auth/session_policy.h"
#include "identity/identity_error.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

/// Credentials about to expire would fail on their way to the service.
constexpr auto kLeastValidity = 60s;
/// As the provider gives them.
constexpr auto kLongestValidity = 1h;

}  // namespace

// An empty value means the caller knows nothing, and the last known state stays.
void NativeAuthService::noteNetwork(std::optional<bool> offline) {
  if (offline) networkAvailable_ = !*offline;
}

Task<NativeSessionSnapshot> NativeAuthService::localSession(std::optional<bool> offline) {
  noteNetwork(offline);
  co_await restoreLaunchState();
  co_return co_await localSnapshot(false);
}

Task<NativeSessionSnapshot> NativeAuthService::configure(std::optional<bool> offline) {
  noteNetwork(offline);
  co_await restoreLaunchState();
  // With the network down the remembered user is published without setting up the identity client.
  if (networkAvailable_ == false) co_return co_await localSnapshot(true);
  co_await configureIdentityClient();
  co_return co_await getSession();
}

Task<> NativeAuthService::configureIdentityClient() {
  co_await logout_.over();  // It clears the identity client itself, on all devices if asked to.
  // Checked again after each run, because a session that ends meanwhile asks for another reset.
  while (!identityClientReady()) {
    co_await configuring_.join([this]() -> Task<> { co_await setUpIdentityClient(); });
  }
}

Task<> NativeAuthService::setUpIdentityClient() {
  // The guard and the flag are taken before the wait. If the generation changes during the
  // sign-out, `bound` throws and the flag stays set, so a later call resets the client again.
  const GenerationGuard session{generation_};
  const bool reset = identityNeedsReset_;
  with_.identity.configure(*configuration_);
  if (reset) co_await bound(session, with_.identity.signOut(false));
  configured_ = true;
  if (reset) identityNeedsReset_ = false;
}

Task<NativeSessionSnapshot> NativeAuthService::getSession(bool forceRefresh, std::optional<bool> offline) {
  co_await logout_.over();
  noteNetwork(offline);
  // A pending reset alone does not hold up a locked session: it reads as signed out without the
  // identity client.
  const bool needsIdentityClient = !configured_ || (identityNeedsReset_ && !locked_);
  if (!restored_ || (needsIdentityClient && networkAvailable_ != false)) co_return co_await configure();
  // After a sign-in nothing checked so far need hold, so the read starts from the top. `offline`
  // was noted above and is not passed again.
  if (mutation_.now()) {
    co_await mutation_.over();
    co_return co_await getSession(forceRefresh);
  }
  // Asking the identity client now would end the sign-in of a person who is fetching the code.
  if (pendingEmail_) co_return co_await localSnapshot(false);

  switch (AuthSessionPolicy::read(networkAvailable_, locked_, principal_.has_value())) {
    case AuthSessionPolicy::Read::signedOut:
      co_return signedOut();
    case AuthSessionPolicy::Read::rememberedOffline:
      co_return co_await localSnapshot(true);
    case AuthSessionPolicy::Read::sdk:
      break;
  }
  co_return co_await sharedRefresh(forceRefresh);
}

Task<NativeSessionSnapshot> NativeAuthService::sharedRefresh(bool forceRefresh) {
  // Remembers the generation the caller asked under. If it has moved by the time a cancellation
  // arrives, the caller gets `sessionChanged`; otherwise the cancellation is passed on.
  const GenerationGuard asked{generation_};
  try {
    const auto session = co_await refresh_.join([=, this]() -> Task<NativeSessionSnapshot> {
      co_return co_await refreshSession(forceRefresh, asked.expected);
    });
    // One that found the session over gives what came after it.
    GenerationGuard{generation_, session.generation}.requireCurrent();
    // Measured by the snapshot's own generation: one numbered 5 passes while the current
    // generation is 5, even if the caller asked under 4, and is refused once it is 6.
    co_return session;
  } catch (const Cancelled&) {
    // Whatever ended the session cancelled the refresh, but not those who wait for it.
    asked.requireCurrent();
    throw;
  }
}

Task<NativeSessionSnapshot> NativeAuthService::refreshSession(bool forceRefresh, std::int64_t generation) {
  const auto session = co_await outcome(readIdentityClient(forceRefresh, generation));
  if (session.succeeded()) co_return session.value();
  // The order of these tests matters. An error from an outdated read must not end the session that
  // came after it, so staleness is ruled out before expiry is looked at.
  if (!mayCommit(generation, false)) throw NativeAuthFailure::sessionChanged();
  // Losing the network does not sign anybody out. Without a remembered user there is nothing to
  // fall back on, and the error reaches the caller through the last line.
  if (principal_ && AuthBridgeValues::isNetworkError(session.failure()))
    co_return co_await localSnapshot(true);
  if (AuthBridgeValues::isSessionExpired(session.failure())) co_return co_await leaveSession();
  co_return session.value();
}

Task<NativeSessionSnapshot> NativeAuthService::readIdentityClient(bool forceRefresh,
                                                                  std::int64_t generation) {
  const auto tokens = co_await with_.identity.fetchTokens(forceRefresh);
  if (!mayCommit(generation, false)) throw NativeAuthFailure::sessionChanged();
  // No tokens means that the identity client holds no user, so the session ends here too.
  if (!tokens) co_return co_await leaveSession();
  co_return co_await commitTokens(*tokens, generation, false);
}

Task<NativeSessionSnapshot> NativeAuthService::leaveSession() {
  // Memory is cleared at once, but this waits until the saved session is forgotten as well. The
  // snapshot returned next carries the new generation.
  co_await endSession(SessionEnd::byService).toEnd();
  co_return signedOut();
}

// Both tokens can be dereferenced because `enterSession` sets them together with the state
// "signedIn", and `signedInSession` throws for other states.
Task<std::string> NativeAuthService::accessToken() { co_return *(co_await signedInSession()).accessToken; }
Task<std::string> NativeAuthService::idToken(bool forceRefresh) {
  co_return *(co_await signedInSession(forceRefresh)).idToken;
}

Task<NativeSessionSnapshot> NativeAuthService::signedInSession(bool forceRefresh) {
  auto session = co_await getSession(forceRefresh);
  if (session.state == "offline") throw NativeAuthFailure::offline();
  if (session.state != "signedIn") throw NativeAuthFailure::signedOut();
  co_return session;
}

Task<NativePrincipal> NativeAuthService::principal() {
  const auto session = co_await getSession();
  if (session.state != "signedIn") throw NativeAuthFailure::signedOut();
  co_return *session.principal;
}

Json NativeAuthService::userAttributes() const {
  if (locked_) throw NativeAuthFailure::signedOut();
  return {{"attributes", attributes_}};
}

Task<> NativeAuthService::primeSession() {
  // Tests whether the network state is known, not whether it is up. A failure is dropped, since
  // nobody has asked for the session yet.
  if (restored_ && networkAvailable_) (void)co_await outcome(getSession());
}

Task<NativeCredentialSnapshot> NativeAuthService::getCredentials(bool forceRefresh) {
  co_await logout_.over();
  if (!restored_ || !identityClientReady()) co_await configure();
  if (networkAvailable_ == false) throw NativeAuthFailure::offline();
  if (mutation_.now()) {
    co_await mutation_.over();
    co_return co_await getCredentials(forceRefresh);
  }
  // A signed-in user's session is read first, which may end it. The guard below is made
  // afterwards, so it holds the generation that results, and a session that just ended goes on to
  // guest credentials.
  if (!locked_ && (co_await getSession(forceRefresh)).state == "offline") throw NativeAuthFailure::offline();
  co_return co_await bound(GenerationGuard{generation_},
                           credentialFetch_.join([this, forceRefresh]() -> Task<NativeCredentialSnapshot> {
                             co_return co_await fetchCredentials(forceRefresh);
                           }));
}

Task<NativeCredentialSnapshot> NativeAuthService::fetchCredentials(bool forceRefresh) {
  const auto usable = [this](const NativeCredentialSnapshot& answer) {
    return answer.isAuthenticated != locked_;  // A guest's while signed out, the user's own otherwise.
  };
  // The cache must also fit the present state: credentials of a user do not serve a locked
  // session, nor those of a guest a signed-in one.
  if (!forceRefresh && credentialCache_ && usable(*credentialCache_) &&
      with_.clock.now() < credentialCacheEnd_) {
    co_return *credentialCache_;
  }
  const auto answer =
      co_await bound(GenerationGuard{generation_}, with_.identity.fetchCredentials(forceRefresh));
  // The state is checked again after the wait, so an answer of the wrong kind is neither cached
  // nor returned.
  if (networkAvailable_ == false || !usable(answer)) throw NativeAuthFailure::sessionChanged();
  // The date counts only here, and not beyond reason: it may be set wrongly.
  const auto validity =
      std::min<Clock::Duration>(answer.credentials.expiration - with_.clock.date(), kLongestValidity);
  // Credentials that expire in 40 minutes are reused for 39. With an expiry 3 hours away the limit
  // of one hour applies, which gives 59 minutes. If less than a minute is left, the end lies in
  // the past and the next call fetches again.
  credentialCacheEnd_ = with_.clock.now() + validity - kLeastValidity;
  credentialCache_ = answer;
  co_return answer;
}

}  // namespace velmor
