#pragma once

#include <gtk/gtk.h>

#include <memory>

#include "platform/gobject.h"
#include "research/scc_credential_store.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// Opens the login of the research site as a sheet, one at a time. It closes with the account it is for.
class SCCCredentialSheet {
 public:
  SCCCredentialSheet(SCCCredentialStore& logins, const MobileAccountCoordinator& accounts)
      : logins_(logins), accounts_(accounts) {}

  /// Whether it is open now: not when another sheet stands over the window. Fails as
  /// `SCCCredentialStore::summary`, and may ask the person to unlock the keyring.
  Task<bool> present(Ref<GtkWindow> over, OfflineAccount account);
  void close();

 private:
  struct Presentation;

  SCCCredentialStore& logins_;
  const MobileAccountCoordinator& accounts_;
  std::shared_ptr<Presentation> open_;
};

}  // namespace velmor
