#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "account/account_records.h"
#include "account/account_section.h"
#include "auth/billing_http.h"
#include "auth/session_fence.h"
#include "core/clock.h"
#include "core/spawn.h"

namespace velmor {

/// The account has changed in a way that the page may want to show.
struct AccountChanged {};
/// The person has closed the account in this program.
struct AccountClosed {};

/// All that the account window shows, as far as it comes from the service.
struct AccountState {
  std::optional<AccountProfile> profile;
  std::optional<AccountSubscription> subscription;
  std::optional<AccountWallet> wallet;
  std::optional<AccountPreferences> preferences;
  std::optional<AccountAIConsent> consent;

  bool loading = false;
  bool saving = false;
  /// The address belongs to another way of signing in. There is no way back from here but to sign out.
  bool hasBindingConflict = false;
  std::optional<std::string> error;
  std::optional<std::string> notice;

  // The end of the account.
  std::optional<AccountDeletionOptions> deletionOptions;
  /// Who takes over in each firm.
  std::map<std::string, std::string> replacements;
  /// There while a code is good for what was chosen.
  std::optional<AccountClosureChallenge> challenge;
  /// No other code can be asked for earlier.
  std::optional<Clock::Instant> resendAfter;

  /// Whether a load or a change keeps everything else waiting.
  bool busy() const { return loading || saving; }
  /// Who takes over, as the service wants to know it; none while somebody is missing.
  std::optional<Json> transferPayload() const;
};

/// The account of one session: loads what a section of the account window shows, and changes it for the
/// person. What doesn't fit the moment is ignored; what the service answers stands in `state`. Changes and
/// their answers outlive the window, and the model lives as long as they do. Main loop only.
class NativeAccountModel : public std::enable_shared_from_this<NativeAccountModel> {
 public:
  using Authorization = NativeAuthSessionFence::Authorization;

  struct Collaborators {
    NativeBillingHTTP& http;
    const NativeAuthSessionFence& fence;
    Clock& clock;
    /// Ends the session on this device.
    AsyncFunction<void(Authorization session)> signOut;
  };

  NativeAccountModel(Authorization owner, Collaborators with)
      : owner_(std::move(owner)), with_(std::move(with)) {}

  const AccountState& state() const { return state_; }
  /// Told after each change of the state.
  void onChange(std::function<void()> listener) { changed_ = std::move(listener); }

  bool isCurrent() const { return with_.fence.isCurrent(owner_); }
  bool isUsable() const { return isCurrent() && !state_.hasBindingConflict; }

  /// Loads what the section shows. A later load takes its place.
  Task<> refresh(NativeAccountSection section);

  // Changes, in account_model_changes.cpp. Each tells whether it went through.

  /// Permission that was given is only taken back once the person has `confirmed` it.
  Running<bool> setAIConsent(bool allowed, bool confirmed = false);
  Running<bool> updateName(const std::string& givenName);
  Running<bool> sendPhoneCode(const std::string& phone);
  Running<bool> verifyPhoneCode(const std::string& code);
  /// `name` is that of a field of `AccountPreferences`.
  Running<bool> setPreference(const std::string& name, bool enabled);
  /// Signs out, which is the only way out of a binding conflict.
  void switchSignInMethod();

  // The end of the account, in account_model_deletion.cpp.

  /// An empty `userId` takes the choice back. A code that was sent for another choice is void.
  void selectReplacement(const std::string& userId, const std::string& organizationId);
  Running<bool> requestDeletionCode();
  static bool isValidDeletionCode(std::string_view code);
  Running<bool> confirmDeletion(const std::string& code);

 private:
  template <class Record>
  Task<std::optional<Record>> fetch(std::string path);
  template <class Record>
  Task<> load(std::optional<Record> AccountState::* field, std::string path, std::string failure);
  Task<> loadSection(NativeAccountSection section);
  Task<> loadUsage(NativeAccountSection section);
  Task<> reloadProfile();
  Task<> loadDeletionOptions(bool afterTransferChange);

  /// For a change that doesn't fit the moment.
  static Running<bool> refused();
  Running<bool> change(AsyncFunction<void()> operation, AsyncFunction<void(std::exception_ptr)> onFailure);
  Running<bool> perform(const std::string& failure, AsyncFunction<std::string()> operation);
  void noteConflict(const std::exception_ptr& failure);
  void clearDeletionState();
  void tellListener() const;

  const Authorization owner_;
  Collaborators with_;
  AccountState state_;
  std::function<void()> changed_;
  /// Grows with each load; an answer to an older one is dropped.
  std::int64_t revision_ = 0;
};

}  // namespace velmor
