// What a person changes in their account.
#include <utility>

#include "account/account_model.h"
#include "auth/billing_failure.h"
#include "core/notifications.h"
#include "core/record_json.h"
#include "core/text.h"

namespace velmor {
namespace {

namespace text {
constexpr auto kSharingIsOn = "AI data sharing is on.";
constexpr auto kSharingIsOff = "AI data sharing is off.";
constexpr auto kSharingFailed = "Couldn’t update AI data sharing. Refresh to check your setting.";
constexpr auto kNameSaved = "Name saved.";
constexpr auto kNameSavedUnseen = "Name saved. Refresh to see the change.";
constexpr auto kNameFailed = "Couldn’t update your name. Please try again.";
constexpr auto kCodeNotSent = "Couldn’t send a code. Check the number and try again.";
constexpr auto kPhoneVerified = "Phone verified.";
constexpr auto kPhoneFailed = "Couldn’t verify the code. Check it or request a new one.";
constexpr auto kPreferencesSaved = "Notification preferences saved.";
constexpr auto kPreferencesFailed = "Couldn’t save notification preferences. Please try again.";
constexpr auto kStillSignedIn = "Couldn’t switch sign-in methods. Please try again.";
}  // namespace text

}  // namespace

// The refusal is a task of its own that ends in false, so a caller awaits it just as it awaits a
// real change. The state stays as it was and the listener hears nothing.
Running<bool> NativeAccountModel::refused() {
  return spawn([]() -> Task<bool> { co_return false; });
}

/// One change at a time, and to its end whatever becomes of the window and the session.
Running<bool> NativeAccountModel::change(AsyncFunction<void()> operation,
                                         AsyncFunction<void(std::exception_ptr)> onFailure) {
  // The check and the setting of `saving` happen with no wait between them on the main loop, so a
  // second press finds busy() true and is refused. A running load refuses a change as well.
  if (!isUsable() || state_.busy()) return refused();
  state_.saving = true;
  state_.error.reset();
  state_.notice.reset();
  tellListener();
  // The operations passed in hold a bare `this`. What keeps that pointer good is `self`, held here
  // until both the operation and its failure handler have ended.
  return spawnLasting([self = shared_from_this(), operation = std::move(operation),
                       onFailure = std::move(onFailure)]() -> Task<bool> {
    // An exception becomes a value here, so the lines that clear `saving` are reached after a
    // failure too.
    const auto result = co_await outcome(operation());
    if (!result.succeeded()) {
      // The conflict is noted first, because the failure handlers ask isUsable() before they write
      // their text. What a handler itself throws is dropped, so that it can't leave the model
      // busy.
      self->noteConflict(result.failure());
      (void)co_await outcome(onFailure(result.failure()));
    }
    // Cleared only after the failure handler, so whatever that loads again is still covered by the
    // same change.
    self->state_.saving = false;
    self->tellListener();
    co_return result.succeeded();
  });
}

/// A change that gives the text of its success, and that the page hears of.
Running<bool> NativeAccountModel::perform(const std::string& failure,
                                          AsyncFunction<std::string()> operation) {
  return change(
      [this, operation = std::move(operation)]() -> Task<> {
        auto notice = co_await operation();
        // If the session ended or a conflict came up during the wait, the result is still true,
        // but there is no notice and nobody is notified.
        if (!isUsable()) co_return;
        state_.notice = std::move(notice);
        notify(AccountChanged{});
      },
      [this, failure](std::exception_ptr) -> Task<> {
        if (isUsable()) state_.error = failure;
        co_return;
      });
}

Running<bool> NativeAccountModel::setAIConsent(bool allowed, bool confirmed) {
  const auto& consent = state_.consent;
  // While undecided, `allowed` is none and equals neither true nor false, so both answers can be
  // sent. Repeating the present answer is refused.
  if (!consent || consent->allowed == allowed) return refused();
  // `!consent->allowed` asks whether the person is undecided, not whether they said no. So none to
  // false needs no confirmation, true to false needs `confirmed`, and a change to true needs a
  // disclosure this program knows.
  const bool mayChange = allowed ? consent->isCurrent() : confirmed || !consent->allowed;
  if (!mayChange) return refused();
  // The version is copied at the call, so the decision is sent for the disclosure that stood in
  // the state at that moment.
  return perform(text::kSharingFailed, [this, allowed, version = consent->version]() -> Task<std::string> {
    const auto answer = co_await with_.http.send(
        "POST", "/profile?action=ai-consent",
        NativeBillingHTTP::Fields{{"version", version}, {"allowed", allowed}}, owner_);
    auto decided = fromJson<AccountAIConsent>(parseJson(textOf(answer)));
    // The service has to repeat the decision, and permission has to belong to a known disclosure.
    // Otherwise the old consent stays in the state and the change counts as failed.
    if (!isCurrent() || decided.allowed != allowed || (allowed && !decided.isCurrent())) {
      throw NativeBillingFailure(NativeBillingFailure::Kind::invalidResponse);
    }
    state_.consent = std::move(decided);
    co_return allowed ? text::kSharingIsOn : text::kSharingIsOff;
  });
}

Running<bool> NativeAccountModel::updateName(const std::string& givenName) {
  // Trimmed before comparing, so a known name with a space added is refused as unchanged. Without
  // a loaded profile there is nothing to compare, and any name that isn't blank is sent.
  const auto name = trimmed(givenName);
  if (name.empty() || (state_.profile && state_.profile->given_name == name)) return refused();
  return perform(text::kNameFailed, [this, name]() -> Task<std::string> {
    co_await with_.http.put("/profile", {{"given_name", name}}, owner_);
    co_await reloadProfile();
    // The name has been accepted by now, so a missing profile changes only the wording of the
    // success.
    co_return state_.profile ? text::kNameSaved : text::kNameSavedUnseen;
  });
}

Running<bool> NativeAccountModel::sendPhoneCode(const std::string& phone) {
  // Uses change() rather than perform(), because sending a code alters nothing in the account:
  // there is no notice and no AccountChanged, and the caller goes by the result alone.
  return change(
      [this, phone]() -> Task<> {
        co_await with_.http.post("/profile?action=send-otp", {{"phone", phone}}, owner_);
      },
      [this](std::exception_ptr) -> Task<> {
        if (isUsable()) state_.error = text::kCodeNotSent;
        co_return;
      });
}

Running<bool> NativeAccountModel::verifyPhoneCode(const std::string& code) {
  return perform(text::kPhoneFailed, [this, code]() -> Task<std::string> {
    co_await with_.http.post("/profile?action=verify-otp", {{"otp", code}}, owner_);
    co_await reloadProfile();
    co_return text::kPhoneVerified;
  });
}

Running<bool> NativeAccountModel::setPreference(const std::string& name, bool enabled) {
  return perform(text::kPreferencesFailed, [this, name, enabled]() -> Task<std::string> {
    // One field goes out, but the answer replaces the whole record.
    const auto answer = co_await with_.http.send("PATCH", "/notifications/preferences",
                                                 NativeBillingHTTP::Fields{{name, enabled}}, owner_);
    state_.preferences = fromJson<AccountPreferences>(parseJson(textOf(answer)));
    co_return text::kPreferencesSaved;
  });
}

void NativeAccountModel::switchSignInMethod() {
  // This can't go through change(), which refuses during a conflict. A load doesn't hold it up;
  // another change does.
  if (!state_.hasBindingConflict || !isCurrent() || state_.saving) return;
  state_.saving = true;
  tellListener();
  spawnLasting([self = shared_from_this()]() -> Task<> {
    const auto left = co_await outcome(self->with_.signOut(self->owner_));
    // An error is shown only while the session still stands. `saving` is cleared either way, so
    // the person can try again.
    if (!left.succeeded() && self->isCurrent()) self->state_.error = text::kStillSignedIn;
    self->state_.saving = false;
    self->tellListener();
  });
}

}  // namespace velmor
