#pragma once

#include "research/scc_capture_store.h"
#include "research/scc_credential_sheet.h"
#include "research/scc_credential_store.h"

namespace velmor {

/// What the research room brings to the program.
struct ResearchServices {
  struct Collaborators {
    SCCCaptureStore::Collaborators captures;
    /// Under which the keyring keeps the edition's secrets.
    std::string keyringLabel;
  };
  explicit ResearchServices(const Collaborators& with)
      : loginKeys(with.keyringLabel, "law.velmor.desktop.scc.v1"),
        logins(loginKeys, with.captures.accounts),
        loginSheet(logins, with.captures.accounts),
        captures(with.captures) {}

  OfflineKeychain loginKeys;
  SCCCredentialStore logins;
  SCCCredentialSheet loginSheet;
  SCCCaptureStore captures;
};

}  // namespace velmor
