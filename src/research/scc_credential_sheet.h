#pragma once

#include <gtk/gtk.h>

#include <memory>

#include "platform/gobject.h"
#include "research/scc_credential_store.h"

namespace velmor {

/// Opens the login of the research site as a sheet, one at a time.
class SCCCredentialSheet {
 public:
  explicit SCCCredentialSheet(SCCCredentialStore& logins) : logins_(logins) {}

  /// Whether it is open now: not when another sheet stands over the window. Fails as
  /// `SCCCredentialStore::summary`, and may ask the person to unlock the keyring.
  Task<bool> present(Ref<GtkWindow> over, OfflineAccount account);
  void close();

 private:
  struct Presentation;

  SCCCredentialStore& logins_;
  std::shared_ptr<Presentation> open_;
};

}  // namespace velmor
