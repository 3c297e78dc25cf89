#pragma once

#include <optional>
#include <string>

#include "core/turns.h"
#include "platform/files.h"
#include "platform/keyring.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// A person's own login for the research site.
struct SCCCredentials {
  std::string username;
  std::string password;
  /// Whether the research browser may end the site's other session of the same login by itself.
  bool closePreviousSession = false;
};

/// The login without its password, for display.
struct SCCCredentialSummary {
  std::string username;
  bool closePreviousSession = false;
};

/// A login was saved or removed.
struct SCCCredentialsChanged {
  bool isSaved;
  /// Somebody has given it anew, and not only changed how it is used.
  bool isNew = false;
};

/// Keeps the login of each account in the keyring. Its operations run one at a time, in order. They belong to
/// the account they are given and fail with `OfflineError::accountChanged` once that is over, also while the
/// person is still unlocking the keyring. A keyring that gives no answer, and input that a person has to
/// correct, fail as `DesktopFailure` with a text for them; a damaged login fails with `Json::exception` and
/// stays. Main loop only.
class SCCCredentialStore {
 public:
  SCCCredentialStore(OfflineKeyStore& keys, const MobileAccountCoordinator& accounts,
                     Files& files = Files::system())
      : keys_(keys), accounts_(accounts), files_(files) {}

  Task<std::optional<SCCCredentials>> load(OfflineAccount account);
  Task<std::optional<SCCCredentialSummary>> summary(OfflineAccount account);

  Task<> save(SCCCredentials login, OfflineAccount account);
  /// As typed: an empty password keeps the saved one of the same user name, and a saved policy wins over
  /// `closePreviousSession`.
  Task<> save(std::string username, std::string password, bool closePreviousSession, OfflineAccount account);
  Task<> setClosePreviousSession(bool closePreviousSession, OfflineAccount account);
  Task<> remove(OfflineAccount account);
  /// For an account that was erased; `digest` is the SHA-256 of its owner's id.
  Task<> removeErased(std::string digest);

 private:
  Task<std::optional<SCCCredentials>> read(OfflineAccount account);
  Task<> write(SCCCredentials login, OfflineAccount account, bool isNew);
  /// Once the keyring is changing, the change and its announcement no longer depend on whoever asked for
  /// them.
  Task<> change(AsyncFunction<void(OfflineKeyStore::Check)> step, OfflineKeyStore::Check mayChange,
                SCCCredentialsChanged news);

  OfflineKeyStore& keys_;
  const MobileAccountCoordinator& accounts_;
  Files& files_;
  Turns turns_;
};

}  // namespace velmor
