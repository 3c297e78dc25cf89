#pragma once

#include <optional>
#include <set>
#include <string>

#include "browser/scc_workflow.h"
#include "core/notifications.h"
#include "core/spawn.h"
#include "research/scc_credential_store.h"
#include "research/vocabulary.h"

namespace velmor {

/// The site asks for something that no saved login can give.
inline constexpr auto kVerifyOnSite =
    "Complete SCC verification or resolve the active session in this browser, then retry.";

/// Gives the research browser to one holder at a time, signed in on the site.
class SCCSignIn {
 public:
  SCCSignIn(const SCCWorkflow& with, SCCCredentialStore& logins) : with_(with), logins_(logins) {}

  /// Gives the browser away, signed in or not. Throws `NativeAuthFailure::busy` while somebody else has it.
  void hold(const SCCHolder& holder);
  /// See `SCCRunBrowser`.
  Task<> prepareRun(SCCHolder holder);
  void releaseRun(const std::string& id) { with_.state.release(id); }

  /// For whoever holds the browser already. Uses the saved login unless somebody is signed in, or the site
  /// has refused it. Throws `DesktopFailure`: `manual` when the site wants the person, `timeout` when it
  /// doesn't settle; and `SCCSiteAway`.
  Task<> ensureSignedIn(SCCHolder holder);
  /// Whether the page that is shown says so.
  Task<bool> isSignedIn(OfflineAccount account);

  /// The saved login may be used again, although the site hasn't answered it.
  void personAsks() { unanswered_ = 0; }

  /// Does work that needs the sign-in. The site ends sessions without a word to the pages that are open: when
  /// the work fails for that reason, it is done once more after a new sign-in.
  template <class T>
  Task<T> signedIn(SCCHolder holder, AsyncFunction<T()> work) {
    auto done = co_await outcome(work());
    if (done.succeeded() || !co_await hasLostSession(holder)) co_return std::move(done).value();
    co_await ensureSignedIn(holder);
    co_return co_await work();
  }

 private:
  Task<SCCSessionState> stateOfSite(SCCHolder holder);
  Task<> awaitPage(SCCHolder holder);
  void ensureNoErrorPage() const;
  bool hasLostAnswer() const;
  [[noreturn]] void giveUpPage() const;
  Task<> logIn(SCCCredentials login, SCCHolder holder);
  Task<SCCSessionState> stateOfPage(SCCHolder holder);
  void learnFrom(SCCSessionState answer, const std::string& ownerId);
  Task<bool> hasLostSession(SCCHolder holder);
  Task<SCCCredentials> savedLogin(SCCHolder holder);
  Task<> settle(SCCHolder holder, bool mayClosePreviousSession);

  SCCWorkflow with_;
  SCCCredentialStore& logins_;
  /// Logins in a row of which the site has said nothing. It may count them all the same, and lock the
  /// account.
  int unanswered_ = 0;
  /// Whose saved login was sent last, until the site answers it.
  std::optional<std::string> sent_;
  /// Whose the site has refused: it would do so again, and lock the account in the end.
  std::set<std::string> refused_;
  Observer newLogins_ = observe<SCCCredentialsChanged>([this](const auto& change) {
    if (!change.isNew) return;
    sent_.reset();
    refused_.clear();
  });
};

}  // namespace velmor
