/*
 * Loads what the account pages show into `state_` and tells the listener at the start and end of a
 * refresh. `refresh` picks the section, the loaders get their records through `fetch`, and an
 * address conflict replaces the state through `noteConflict`. The section loaders share
 * `revision_`: they remember it before they wait and drop their result if it has moved on. So a
 * slow answer cannot overwrite what a later refresh or a conflict has put there.
 */
#include "account/account_model.h"

#include <algorithm>
#include <set>
#include <utility>

#include "auth/billing_failure.h"
#include "core/record_json.h"

namespace velmor {
namespace {

namespace text {
constexpr auto kNoProfile = "Couldn’t load your profile.";
constexpr auto kNoPreferences = "Couldn’t load notification preferences.";
constexpr auto kNoConsent = "Couldn’t check your AI data sharing setting. Refresh to try again.";
constexpr auto kNoUsage = "Some usage details couldn’t be loaded.";
constexpr auto kNoOptions = "Couldn’t check whether your firm needs a transfer. Refresh to try again.";
}  // namespace text

/// Whether each of the texts is there and none twice.
template <class List, class Text>
bool areNames(const List& list, Text text) {
  std::set<std::string> names;
  // `insert` gives false for a name already in the set: "a", "b", "a" fails at the third. An empty
  // list passes.
  return std::ranges::all_of(list, [&](const auto& each) {
    return !std::invoke(text, each).empty() && names.insert(std::invoke(text, each)).second;
  });
}

bool isComplete(const AccountDeletionOptions& options) {
  using Firm = AccountDeletionOptions::Firm;
  return areNames(options.firms, &Firm::organizationId) &&
         std::ranges::all_of(options.firms, [](const Firm& firm) {
           // Addresses must not be empty but may repeat; the members' ids may do neither.
           return !firm.name.empty() && areNames(firm.members, &Firm::Member::userId) &&
                  std::ranges::none_of(firm.members, &std::string::empty, &Firm::Member::email);
         });
}

}  // namespace

Task<> NativeAccountModel::refresh(NativeAccountSection section) {
  if (!isUsable() || state_.saving) co_return;
  const auto revision = ++revision_;
  state_.loading = true;
  state_.error.reset();
  state_.notice.reset();
  clearDeletionState();
  // Nobody shall take a setting for the present one that another device may have changed.
  if (section == NativeAccountSection::privacy) state_.consent.reset();
  tellListener();
  // A failure is kept until the loading sign is gone, and `value` throws it again at the end.
  const auto loaded = co_await outcome(loadSection(section));
  // Say this refresh is 5 and another has begun as 6: then `loading` belongs to that one and
  // stays.
  if (revision_ == revision) {
    state_.loading = false;
    tellListener();
  }
  loaded.value();
}

Task<> NativeAccountModel::loadSection(NativeAccountSection section) {
  switch (section) {
    case NativeAccountSection::account:
    case NativeAccountSection::profile:
      co_return co_await load(&AccountState::profile, "/profile", text::kNoProfile);
    case NativeAccountSection::notifications:
      co_return co_await load(&AccountState::preferences, "/notifications/preferences", text::kNoPreferences);
    case NativeAccountSection::subscriptions:
    case NativeAccountSection::credits:
      co_return co_await loadUsage(section);
    case NativeAccountSection::privacy:
      co_return co_await load(&AccountState::consent, "/profile?action=ai-consent", text::kNoConsent);
    case NativeAccountSection::deletion:
      co_return co_await loadDeletionOptions(false);
  }
}

/// None when there is no record to be had, for whatever reason.
template <class Record>
Task<std::optional<Record>> NativeAccountModel::fetch(std::string path) {
  const auto revision = revision_;
  const auto answer = co_await outcome(with_.http.send("GET", path, std::nullopt, owner_));
  // Comes before the answer is read, so that a cancelled request is not taken for a missing
  // record.
  co_await stopIfCancelled();
  try {
    // `value` throws if sending failed, and unreadable JSON throws too; both end as no record.
    co_return fromJson<Record>(parseJson(textOf(answer.value())));
  } catch (...) {
    // With several requests at once, the first conflict raises the revision, and the others do not
    // report it again.
    if (revision_ == revision) noteConflict(std::current_exception());
  }
  co_return std::nullopt;
}

template <class Record>
Task<> NativeAccountModel::load(std::optional<Record> AccountState::* field, std::string path,
                                std::string failure) {
  const auto revision = revision_;
  auto record = co_await fetch<Record>(std::move(path));
  // After a conflict the revision has changed, so no loading error is put over it.
  if (revision_ != revision || !isCurrent()) co_return;
  if (!record) state_.error = std::move(failure);
  // Also when nothing came: an older record does not stay beside the error.
  state_.*field = std::move(record);
}

Task<> NativeAccountModel::loadUsage(NativeAccountSection section) {
  const auto revision = revision_;
  const Part<std::optional<AccountProfile>> profile([this]() -> Task<std::optional<AccountProfile>> {
    co_return co_await fetch<AccountProfile>("/profile");
  });
  const Part<std::optional<AccountSubscription>> subscription(
      [this]() -> Task<std::optional<AccountSubscription>> {
        co_return co_await fetch<AccountSubscription>("/credits/subscription");
      });
  const Part<std::optional<AccountWallet>> wallet([this]() -> Task<std::optional<AccountWallet>> {
    co_return co_await fetch<AccountWallet>("/credits/balance");
  });
  auto gotProfile = co_await profile;
  auto gotSubscription = co_await subscription;
  auto gotWallet = co_await wallet;
  // Checked once after all three waits. Nothing below waits again, so the three records enter the
  // state together.
  if (revision_ != revision || !isCurrent()) co_return;

  state_.profile = std::move(gotProfile);
  state_.subscription = std::move(gotSubscription);
  state_.wallet = std::move(gotWallet);
  // Credits need just the wallet; subscriptions need the wallet, the subscription and the profile.
  // If the subscription alone is missing, the credits page shows no error.
  const bool needsPlan = section == NativeAccountSection::subscriptions;
  const bool hasPlan = state_.subscription && state_.profile;
  if (!state_.wallet || (needsPlan && !hasPlan)) state_.error = text::kNoUsage;
}

/// After a change of it. The page shows what the tokens tell of it.
Task<> NativeAccountModel::reloadProfile() {
  (void)co_await outcome(with_.http.renewTokens(owner_));
  // Follows the renewal whether that succeeded or not. If the fetch fails, the profile is left
  // empty.
  state_.profile = co_await fetch<AccountProfile>("/profile");
}

Task<> NativeAccountModel::loadDeletionOptions(bool afterTransferChange) {
  const auto revision = revision_;
  clearDeletionState();
  auto options = co_await fetch<AccountDeletionOptions>("/profile?action=account-deletion-options");
  if (revision_ != revision || !isUsable()) co_return;
  if (!options || !isComplete(*options)) {
    state_.error = text::kNoOptions;
    co_return;
  }
  // The owner is taken out after the check for completeness, so a firm without other members stays
  // in the list with none to choose.
  for (auto& firm : options->firms) {
    std::erase_if(firm.members, [this](const auto& member) { return member.userId == owner_.ownerId; });
  }
  state_.deletionOptions = std::move(options);
  if (afterTransferChange) {
    state_.error = NativeBillingFailure(NativeBillingFailure::Kind::deletionTransferChanged).text();
  }
}

/// The service answered that the address belongs to another way of signing in. Any other failure is not for
/// here.
void NativeAccountModel::noteConflict(const std::exception_ptr& failure) {
  if (!isUsable()) return;
  try {
    std::rethrow_exception(failure);
  } catch (const NativeBillingFailure& refusal) {
    if (refusal.kind() != NativeBillingFailure::Kind::accountBindingConflict) return;
  } catch (...) {
    return;
  }
  ++revision_;
  // What is not named here returns to its default, `loading` too. A save under way and
  // `resendAfter` outlive the conflict.
  state_ = {.saving = state_.saving, .hasBindingConflict = true, .resendAfter = state_.resendAfter};
  tellListener();
}

void NativeAccountModel::clearDeletionState() {
  state_.deletionOptions.reset();
  state_.replacements.clear();
  state_.challenge.reset();
}

void NativeAccountModel::tellListener() const {
  if (changed_) changed_();
}

}  // namespace velmor
