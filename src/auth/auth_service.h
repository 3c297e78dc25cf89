#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <variant>

#include "auth/pending_erasures.h"
#include "auth/push_removal.h"
#include "auth/saved_session.h"
#include "auth/session.h"
#include "auth/session_fence.h"
#include "auth/session_listener.h"
#include "core/auth_failure.h"
#include "core/bound.h"
#include "core/native_runtime.h"
#include "core/ongoing.h"
#include "core/single_flight.h"
#include "core/turns.h"
#include "identity/cognito_auth_client.h"
#include "identity/cognito_configuration.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// Owns the session: who is signed in, with which tokens, under which generation. The generation grows by
/// one when a sign-in starts and when a session ends; a result that was awaited under an older one is
/// refused with `NativeAuthFailure::sessionChanged`. Main loop only. Lives until its last task has ended.
class NativeAuthService {
 public:
  struct Collaborators {
    NativeAuthSessionFence& fence;
    MobileAccountCoordinator& accounts;
    NativeRuntime& runtime;
    NativeCognitoAuthClient& identity;
    SessionListener& listener;
    OfflineKeyStore& keys;
    Preferences& preferences;
    HttpClient& http;
    Clock& clock;
    std::filesystem::path dataFolder;
  };
  explicit NativeAuthService(const Collaborators& with);

  // Reading. `offline` tells what the caller knows of the network, if anything.

  /// What is known on this device, without the network.
  Task<NativeSessionSnapshot> localSession(std::optional<bool> offline = {});
  Task<NativeSessionSnapshot> configure(std::optional<bool> offline = {});
  /// Joins a refresh that is already running, whether that one was forced or not.
  Task<NativeSessionSnapshot> getSession(bool forceRefresh = false, std::optional<bool> offline = {});
  /// These three throw `signedOut`, and the tokens `offline` when only the remembered user is known.
  Task<std::string> accessToken();
  Task<std::string> idToken(bool forceRefresh = false);
  Task<NativePrincipal> principal();
  /// Those of a guest while nobody is signed in.
  Task<NativeCredentialSnapshot> getCredentials(bool forceRefresh = false);
  /// The form for the page. Throws `signedOut`.
  Json userAttributes() const;
  /// Reads the session ahead of need, if that is possible by now.
  Task<> primeSession();

  // Signing in. One at a time: another fails with `busy`. Cancelling the caller ends the attempt.

  /// Signed in, or what the person must answer next.
  using EmailProgress = std::variant<NativeSessionSnapshot, NativeAuthChallenge>;

  Task<NativeSessionSnapshot> signIn(NativeSignInProvider provider, std::optional<std::string> loginHint,
                                     Ref<GtkWindow> presenter);
  /// `flowID` names the sign-in form, which alone may answer or drop the challenge.
  Task<EmailProgress> signIn(std::string email, std::string password, std::string flowID);
  /// After a refused answer another one may follow.
  Task<EmailProgress> confirmSignIn(std::string challengeResponse,
                                    std::map<std::string, std::string> attributes, std::string flowID);
  void cancelPendingSignIn(const std::string& flowID);
  /// Gives the session whose password changed.
  Task<NativeSessionSnapshot> changePassword(std::string oldPassword, std::string newPassword);
  /// Runs an operation on the account of the expected session with no sign-in beside it. The operation must
  /// not read the session.
  template <class T>
  Task<T> performSDKOperation(std::string expectedOwnerId, std::int64_t expectedGeneration,
                              AsyncFunction<T()> operation) {
    const auto span = co_await beginOwnerOperation(std::move(expectedOwnerId), expectedGeneration);
    co_return co_await bound(GenerationGuard{generation_}, operation());
  }

  // Signing out.

  /// Ends the session on this device at once, then tells the identity provider. A failure is reported, but
  /// the session has ended all the same. Throws `sessionChanged` unless the expected session is current.
  /// Nothing more is pushed to the installation, if one is named.
  Task<NativeSessionSnapshot> signOut(bool global, std::string expectedOwnerId,
                                      std::int64_t expectedGeneration,
                                      std::optional<std::string> pushInstallationId = {});
  /// Removes everything this device keeps of an account that the service has erased, and signs it out.
  /// What fails or is cut short is finished by the next launch.
  Task<> eraseAccount(std::string ownerId);
  /// Why nobody is signed in any more. An account may turn out to be closed only after its session has ended;
  /// then `AccountErased` tells.
  SessionEnd lastEnd() const;

 private:
  /// For `bound`: holds a step to the generation it started in.
  struct GenerationGuard {
    const std::int64_t& current;
    std::int64_t expected = current;
    void requireCurrent() const {
      if (current != expected) throw NativeAuthFailure::sessionChanged();
    }
  };

  // The session in memory, on disk and in the keyring: auth_service.cpp.
  Task<> restoreLaunchState();
  Task<> restore();
  Task<NativeSessionSnapshot> commitTokens(NativeAuthTokens tokens, std::int64_t generation,
                                           bool isNewSignIn);
  Task<NativeSessionSnapshot> adopt(NativeAuthTokens tokens, std::int64_t generation, bool isNewSignIn);
  Task<> admit(NativePrincipal owner, std::int64_t generation, bool isNewSignIn);
  Task<> undoAdmission(NativePrincipal owner);
  NativeSessionSnapshot enterSession(const NativeAuthTokens& tokens, bool isNewSignIn);
  Running<> endSession(SessionEnd end);
  Task<NativeSessionSnapshot> localSnapshot(bool publish);
  NativeSessionSnapshot signedOut() const { return {.generation = generation_}; }
  std::optional<std::string> ownerId() const;
  bool mayCommit(std::int64_t generation, bool isNewSignIn) const;

  // auth_service_reads.cpp
  Task<> configureIdentityClient();
  Task<> setUpIdentityClient();
  bool identityClientReady() const { return configured_ && !identityNeedsReset_; }
  Task<NativeSessionSnapshot> sharedRefresh(bool forceRefresh);
  Task<NativeSessionSnapshot> refreshSession(bool forceRefresh, std::int64_t generation);
  Task<NativeSessionSnapshot> readIdentityClient(bool forceRefresh, std::int64_t generation);
  Task<NativeSessionSnapshot> leaveSession();
  Task<NativeSessionSnapshot> signedInSession(bool forceRefresh = false);
  Task<NativeCredentialSnapshot> fetchCredentials(bool forceRefresh);
  void noteNetwork(std::optional<bool> offline);

  // auth_service_sign_in.cpp
  Task<EmailProgress> attempt(AsyncFunction<EmailProgress()> steps);
  Task<std::int64_t> beginAuthMutation();
  Task<Ongoing::Span> beginOwnerOperation(std::string expectedOwnerId, std::int64_t expectedGeneration);
  Task<EmailProgress> finishSignIn(NativeAuthSignInResult result, std::string flowID,
                                   std::int64_t generation);
  Task<NativeSessionSnapshot> adoptNewUser(std::int64_t generation);
  Task<NativeSessionSnapshot> readNewUser(std::int64_t generation);

  // auth_service_sign_out.cpp
  Task<> erase(std::string owner);
  Task<> removeErased(std::string digest);

  struct PendingChallenge {
    std::string flowID;
    NativeAuthChallenge challenge;
  };

  Collaborators with_;
  SavedSession saved_;
  PendingErasures erasures_;
  NativeSessionChanges changes_;

  bool restored_ = false;
  std::optional<NativeCognitoConfiguration> configuration_;
  std::int64_t generation_ = 0;
  std::optional<NativePrincipal> principal_;
  /// Signed out, whatever the identity client holds.
  bool locked_ = false;
  SessionEnd lastEnd_ = SessionEnd::byPerson;
  std::optional<std::string> lastOwner_, erasedOwner_;
  std::map<std::string, std::string> attributes_;
  std::optional<NativePushRemovalAuthorization> latestVerifiedIDToken_;
  std::optional<NativeCredentialSnapshot> credentialCache_;
  Clock::Instant credentialCacheEnd_;
  std::optional<PendingChallenge> pendingEmail_;  // Of the current generation.
  std::optional<bool> networkAvailable_;

  bool configured_ = false;
  /// The identity client may hold a user whom the session has given up or never taken.
  bool identityNeedsReset_ = false;

  SingleFlight<> restoring_;
  SingleFlight<> configuring_;
  SingleFlight<NativeSessionSnapshot> refresh_;
  SingleFlight<NativeCredentialSnapshot> credentialFetch_;
  /// Restoring, committing and forgetting a session write the same items and activate accounts.
  Turns turns_;
  Ongoing mutation_;
  Running<EmailProgress> signIn_;
  Ongoing logout_;
};

}  // namespace velmor
