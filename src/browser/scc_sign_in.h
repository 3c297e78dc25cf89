#pragma once

#include <string>

#include "browser/scc_workflow.h"
#include "core/spawn.h"
#include "research/scc_credential_store.h"
#include "research/vocabulary.h"

namespace velmor {

/// Gives the research browser to one run at a time, signed in on the site.
class SCCSignIn {
 public:
  SCCSignIn(const SCCWorkflow& with, SCCCredentialStore& logins) : with_(with), logins_(logins) {}

  /// See `SCCRunBrowser`.
  Task<> prepareRun(SCCRun run);
  void releaseRun(const std::string& id);

  /// For a run that is bound already. Uses the saved login unless somebody is signed in. Throws
  /// `DesktopFailure`: `manual` when the site wants the person, `timeout` when it doesn't settle; and
  /// `HttpFailure` while the site has only error pages.
  Task<> ensureSignedIn(SCCRun run);

  /// Does work that needs the sign-in. The site ends sessions without a word to the pages that are open: when
  /// the work fails for that reason, it is done once more after a new sign-in.
  template <class T>
  Task<T> signedIn(SCCRun run, AsyncFunction<T()> work) {
    auto done = co_await outcome(work());
    if (done.succeeded() || !co_await hasLostSession(run)) co_return std::move(done).value();
    co_await ensureSignedIn(run);
    co_return co_await work();
  }

 private:
  Task<SCCSessionState> stateOfSite(SCCRun run);
  Task<> awaitPage(SCCRun run);
  void ensureNoErrorPage() const;
  Task<SCCSessionState> stateOfPage(SCCRun run);
  Task<bool> hasLostSession(SCCRun run);
  Task<SCCCredentials> savedLogin(SCCRun run);
  Task<> settle(SCCRun run, bool mayClosePreviousSession);

  SCCWorkflow with_;
  SCCCredentialStore& logins_;
};

}  // namespace velmor
