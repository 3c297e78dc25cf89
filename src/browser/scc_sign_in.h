#pragma once

#include <string>

#include "browser/scc_workflow.h"
#include "research/scc_credential_store.h"

namespace velmor {

/// Gives the research browser to one run at a time, signed in on the site.
class SCCSignIn {
 public:
  SCCSignIn(const SCCWorkflow& with, SCCCredentialStore& logins) : with_(with), logins_(logins) {}

  /// See `SCCRunBrowser`.
  Task<> prepareRun(SCCRun run);
  void releaseRun(const std::string& id);

  /// For a run that is bound already. Uses the saved login unless somebody is signed in. Throws
  /// `DesktopFailure`: `manual` when the site wants the person, `timeout` when it doesn't settle.
  Task<> ensureSignedIn(SCCRun run);

 private:
  Task<SCCCredentials> savedLogin(SCCRun run);
  Task<> settle(SCCRun run, bool mayClosePreviousSession);

  SCCWorkflow with_;
  SCCCredentialStore& logins_;
};

}  // namespace velmor
