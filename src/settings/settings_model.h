#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "auth/auth_service.h"
#include "core/clock.h"
#include "core/json.h"
#include "core/notifications.h"
#include "core/spawn.h"
#include "core/worker.h"
#include "platform/network_state.h"
#include "research/scc_credential_store.h"
#include "vault/offline_vault.h"

namespace velmor {

/// What the Settings window shows of the account. Nothing of it outlives the account's session.
struct DesktopSettingsState {
  std::optional<std::string> username;
  /// The login for the research site, if one is saved.
  std::optional<SCCCredentialSummary> summary;
  /// Why nobody knows whether one is.
  std::optional<std::string> credentialError;
  /// Whether the research browser keeps anything of the site for the account.
  bool hasSCCProfile = false;
  std::int64_t usedBytes = 0;
  std::int64_t budgetGB = 1;
  /// A change is being made, and no other can be.
  bool busy = false;
  /// The person has asked for newer web builds, and waits.
  bool checkingUpdates = false;
  std::optional<std::string> message;
};

/// How people look for newer web builds themselves. Both tasks may bring up the keyring's prompt.
struct ManualUpdates {
  /// The document of `NativeUpdates::status`.
  std::function<Json()> status;
  /// Ends with the check; never fails.
  AsyncFunction<void(NativeAuthSessionFence::Authorization)> check;
  /// What an administrator needs to approve this installation.
  AsyncFunction<Json()> enrollmentRecord;
};

/// The settings of the signed-in account. It follows session and account by itself, and never brings up the
/// keyring's prompt unless a person changes something or asks to try again. Main loop only.
class DesktopSettingsModel : public std::enable_shared_from_this<DesktopSettingsModel> {
 public:
  using Authorization = NativeAuthSessionFence::Authorization;
  static constexpr auto kNotChanged = "The change could not be made. Try again.";

  struct Collaborators {
    NativeAuthService& auth;
    const NativeAuthSessionFence& fence;
    const MobileAccountCoordinator& accounts;
    Isolated<OfflineVault>& vault;
    const NetworkState& network;
    SCCCredentialStore& logins;
    /// The same logins, over a keyring that never prompts.
    SCCCredentialStore& quietLogins;
    std::function<bool(const OfflineAccount&)> hasSCCProfile;
    AsyncFunction<void(OfflineAccount)> disconnectSCC;
    /// Not in every edition.
    std::optional<ManualUpdates> manualUpdates;
    Clock& clock;
  };
  struct Session {
    OfflineAccount account;
    Authorization authorization;
  };
  struct Listener {
    /// There is something else to show.
    std::function<void()> changed = [] {};
    /// Another account is shown now, or none: what was opened for the last one must go.
    std::function<void()> accountLeft = [] {};
  };

  explicit DesktopSettingsModel(Collaborators with) : with_(std::move(with)) {}
  void start();
  /// Stops following, because the program ends.
  void close();
  void listen(Listener listener) { listener_ = std::move(listener); }

  const DesktopSettingsState& state() const { return state_; }
  bool online() const { return with_.network.connected(); }
  const std::optional<ManualUpdates>& manualUpdates() const { return with_.manualUpdates; }
  /// None unless the account that is shown is still the current one.
  std::optional<Session> session() const;
  bool isCurrent(const OfflineAccount& account) const;

  /// Reads everything again, soon, and once for many calls.
  void refresh();
  void say(std::optional<std::string> message);

  // What a person changes, one thing at a time. They are there to unlock the keyring for it.

  void setBudget(std::int64_t gigabytes);
  void setClosePreviousSession(bool closes);
  void disconnectSCC();
  /// Asks the keyring again for the login that it didn't give.
  void retryLogin();

  void checkForUpdates();

 private:
  using Operation = AsyncFunction<void(OfflineAccount)>;

  Task<> refreshSoon();
  Task<> load();
  Task<> loadStorage(OfflineAccount account);
  Task<> followStorage();
  void storageChanged();
  void show(Session session, DesktopSettingsState state);
  void showStorage(const OfflineStatus& status);
  void clear();

  /// `failure` stands in for every failure's own text.
  void perform(Operation operation, std::optional<std::string> failure = {});
  Task<> performing(Operation operation, OfflineAccount account, std::optional<std::string> failure);
  void ensureCurrent(const OfflineAccount& account) const;
  Task<> checking(Authorization authorization);

  const Collaborators with_;
  Listener listener_;
  DesktopSettingsState state_;
  std::optional<Session> session_;

  std::vector<Observer> observers_;
  Held<> refreshing_;
  Held<> following_;
  bool storageChanged_ = false;
  /// Grows whenever the account is left: changes that still run then have nothing more to say.
  std::int64_t visit_ = 0;
};

}  // namespace velmor
