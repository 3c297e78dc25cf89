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

  /// `saved` is the login that the account has by now. Whether the sheet is open: not when another one stands
  /// over the window.
  bool present(const Ref<GtkWindow>& over, const OfflineAccount& account,
               const std::optional<SCCCredentialSummary>& saved);
  void close();

 private:
  struct Presentation;

  SCCCredentialStore& logins_;
  const MobileAccountCoordinator& accounts_;
  std::shared_ptr<Presentation> open_;
};

}  // namespace velmor
