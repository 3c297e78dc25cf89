/*
 * Keeps the state that the Settings window shows for the signed-in account and makes the changes a
 * person asks for. News of session, account or login goes through refresh(), which waits a moment,
 * loads and ends in show() or clear(); news of downloads takes the shorter way through
 * followStorage(). Changes go through perform(), one at a time, and finish with another refresh.
 * Tasks wait at many points while the account may change, so they check the session again
 * afterwards, and visit_ tells running changes that their account has been left.
 */
#include "settings/settings_model.h"

#include <utility>

#include "core/failure.h"
#include "core/text.h"
#include "desktop/desktop_preferences.h"
#include "identity/input_policy.h"
#include "platform/within_capacity.h"
#include "updates/native_updates.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

// News often come together.
constexpr auto kTogether = 80ms;

namespace text {
constexpr auto kSignIn = "Sign in to manage your account.";
constexpr auto kNotRefreshed = "Settings could not be refreshed. Try again.";
constexpr auto kLoginUnread = "The saved SCC login could not be read. Unlock your keyring and try again.";
constexpr auto kPolicyUnsaved = "The SCC session preference could not be saved. Try again.";
constexpr auto kNobody = "Velmor.Law account";
}  // namespace text

bool isEmail(const std::string& text) {
  return attempt([&] { NativeAuthInputPolicy::validateEmail(text); });
}

/// The address if there is one: some people's user names are none that they would know.
std::string displayName(const std::string& username, const NativeAuthService& auth) {
  // A missing or non-text entry throws inside attempt, which leaves the user name to decide. With
  // no email attribute and the user name "u-1042", the result is kNobody.
  std::string email;
  attempt([&] { email = auth.userAttributes().at("attributes").at("email").get<std::string>(); });
  if (isEmail(email)) return email;
  return isEmail(username) ? username : text::kNobody;
}

}  // namespace

void DesktopSettingsModel::start() {
  const auto refreshes = [this](const auto&) { refresh(); };
  observers_.push_back(observe<SessionChanged>(refreshes));
  observers_.push_back(observe<MobileAccountChanged>(refreshes));
  observers_.push_back(observe<SCCCredentialsChanged>(refreshes));
  // The order matters: clear() cancels refreshing_, so a refresh started before it would be lost.
  observers_.push_back(observe<SessionLocked>([this](const auto&) {
    clear();
    refresh();
  }));
  observers_.push_back(observe<OfflineJobChanged>([this](const auto&) { storageChanged(); }));
  observers_.push_back(observe<AppearanceChanged>([this](const auto&) { listener_.changed(); }));
  observers_.push_back(observe<NetworkStateChanged>([this](const auto&) { listener_.changed(); }));
  observers_.push_back(observe<UpdateStatusChanged>([this](const auto&) { listener_.changed(); }));
  refresh();
}

void DesktopSettingsModel::close() {
  // The observers go first, so that no news can start another task after the two are cancelled.
  observers_.clear();
  refreshing_.cancel();
  following_.cancel();
}

bool DesktopSettingsModel::isCurrent(const OfflineAccount& account) const {
  // Three things must agree: the account is the one on show, the fence still accepts its
  // authorization, and the coordinator doesn't throw for it. With no session_ the answer is false,
  // so load() can't use this before show() has run.
  return session_ && session_->account.generation == account.generation &&
         with_.fence.isCurrent(session_->authorization) &&
         attempt([&] { with_.accounts.ensureCurrent(account); });
}

void DesktopSettingsModel::ensureCurrent(const OfflineAccount& account) const {
  if (!isCurrent(account)) throw OfflineError::accountChanged();
}

std::optional<DesktopSettingsModel::Session> DesktopSettingsModel::session() const {
  return session_ && isCurrent(session_->account) ? session_ : std::nullopt;
}

void DesktopSettingsModel::clear() {
  refreshing_.cancel();
  // Operations and update checks that are still running compare this number and leave the new
  // state alone. Resetting state_ also drops busy and checkingUpdates, so the next account isn't
  // held up by them.
  ++visit_;
  session_.reset();
  state_ = {};
  listener_.accountLeft();
  listener_.changed();
}

void DesktopSettingsModel::say(std::optional<std::string> message) {
  state_.message = std::move(message);
  listener_.changed();
}

void DesktopSettingsModel::refresh() {
  // What belongs to an account that is gone disappears now, not after the wait and the load.
  if (session_ && !session()) clear();
  refreshing_ = spawn(shared_from_this(), &DesktopSettingsModel::refreshSoon);
}

Task<> DesktopSettingsModel::refreshSoon() {
  co_await with_.clock.sleep(kTogether);
  const auto loaded = co_await outcome(load());
  co_await stopIfCancelled();
  // With a session_ the old values stay in view and only the message changes; without one the
  // person is asked to sign in.
  if (!loaded.succeeded()) say(session_ ? text::kNotRefreshed : text::kSignIn);
}

Task<> DesktopSettingsModel::load() {
  const auto local = co_await with_.auth.localSession();
  co_await stopIfCancelled();
  if (!local.principal || local.state == "signedOut" ||
      !with_.fence.isCurrent(local.generation, local.principal->userId)) {
    co_return clear();
  }
  const Session session{with_.accounts.requireAccount(), {local.principal->userId, local.generation}};
  if (session.account.ownerId != local.principal->userId) throw OfflineError::accountChanged();

  // A keyring that fails doesn't end the load. The rest of the account is still shown, with
  // credentialError in place of the login.
  const auto login = co_await outcome(with_.quietLogins.summary(session.account));
  co_await stopIfCancelled();
  // The coordinator is asked directly, because session_ may still be empty or hold the previous
  // account here.
  with_.accounts.ensureCurrent(session.account);
  // A newer change of the session is on its way here.
  if (!with_.fence.isCurrent(session.authorization)) co_return;

  // Copied after the last wait, with none before show(), so busy, checkingUpdates and the storage
  // numbers are as they stand now.
  DesktopSettingsState state = state_;
  state.username = displayName(local.principal->username, with_.auth);
  state.summary = login.succeeded() ? login.value() : std::nullopt;
  state.credentialError = login.succeeded() ? std::nullopt : std::optional(text::kLoginUnread);
  state.hasSCCProfile = with_.hasSCCProfile(session.account);
  show(session, std::move(state));
  // The account is on show before the vault answers, and ensureCurrent() in loadStorage() needs
  // the session_ that show() has set.
  co_await loadStorage(session.account);
}

void DesktopSettingsModel::show(Session session, DesktopSettingsState state) {
  // The same generation means the same account read again, so its message and whatever was opened
  // for it stay.
  if (!session_ || session_->account.generation != session.account.generation) {
    state.message.reset();
    listener_.accountLeft();
  }
  session_ = std::move(session);
  state_ = std::move(state);
  listener_.changed();
}

Task<> DesktopSettingsModel::loadStorage(OfflineAccount account) {
  const auto status = co_await with_.vault.run([](OfflineVault& files) { return files.status(); });
  co_await stopIfCancelled();
  // The account may have changed while the vault was read, and its numbers must not appear under
  // another one.
  ensureCurrent(account);
  showStorage(status);
}

void DesktopSettingsModel::showStorage(const OfflineStatus& status) {
  state_.usedBytes = status.usedBytes;
  state_.budgetGB = status.budgetBytes / kGigabyte;
  listener_.changed();
}

/// Downloads tell of themselves many times a second, and change nothing here but the storage they take.
void DesktopSettingsModel::storageChanged() {
  storageChanged_ = true;
  if (!following_.runs()) following_ = spawn(shared_from_this(), &DesktopSettingsModel::followStorage);
}

Task<> DesktopSettingsModel::followStorage() {
  // The flag is lowered before the wait, so news during the wait or the reading brings one more
  // round. Notices at 0, 20 and 40 ms cost two readings: the first answers the one at 0, the
  // second the other two.
  while (std::exchange(storageChanged_, false)) {
    co_await with_.clock.sleep(kTogether);
    // Without an account there is nothing to show, and a refresh that is on its way reads the storage itself.
    if (const auto shown = session()) (void)co_await outcome(loadStorage(shown->account));
    co_await stopIfCancelled();
  }
}

void DesktopSettingsModel::perform(Operation operation, std::optional<std::string> failure) {
  const auto shown = session();
  if (!shown || state_.busy) return;
  // Raised before the task starts, so a second press finds it and is dropped.
  state_.busy = true;
  state_.message.reset();
  listener_.changed();
  spawn(shared_from_this(), &DesktopSettingsModel::performing, std::move(operation), shown->account,
        std::move(failure));
}

Task<> DesktopSettingsModel::performing(Operation operation, OfflineAccount account,
                                        std::optional<std::string> failure) {
  // The operation stays in this coroutine's frame until it ends. That keeps the captures of the
  // lambdas below alive across their waits.
  const auto visit = visit_;
  auto done = co_await outcome(operation(account));
  co_await stopIfCancelled();
  if (visit_ != visit) co_return;
  state_.busy = false;
  // A change that went through for an account no longer current is reported as a failure.
  if (done.succeeded() && !isCurrent(account)) done = std::make_exception_ptr(OfflineError::accountChanged());
  if (!done.succeeded()) co_return say(failure.value_or(userText(done.failure(), kNotChanged)));
  refresh();
  // Shows at once that busy is over, without waiting for the refresh; say() does the same after a
  // failure.
  listener_.changed();
}

void DesktopSettingsModel::setBudget(std::int64_t gigabytes) {
  perform([this, gigabytes](OfflineAccount account) -> Task<> {
    const auto status = co_await withinCapacity(with_.vault.run(
        [gigabytes, account](OfflineVault& files) { return files.setBudget(gigabytes, account); }));
    if (isCurrent(account)) showStorage(status);
  });
}

void DesktopSettingsModel::setClosePreviousSession(bool closes) {
  OfflineKeychain::allowPrompt();
  perform(
      [this, closes](OfflineAccount account) -> Task<> {
        co_await with_.logins.setClosePreviousSession(closes, account);
        // The summary may have gone during the wait, so it is checked again before it is written
        // to.
        if (isCurrent(account) && state_.summary) state_.summary->closePreviousSession = closes;
      },
      text::kPolicyUnsaved);
}

void DesktopSettingsModel::disconnectSCC() {
  OfflineKeychain::allowPrompt();
  perform(with_.disconnectSCC);
}

void DesktopSettingsModel::retryLogin() {
  OfflineKeychain::allowPrompt();
  // The refresh that follows tells whether it is open now.
  perform([this](OfflineAccount account) -> Task<> {
    // This store may prompt, unlike the one load() reads. A failure is swallowed here, and the
    // refresh then sets credentialError again if the login still can't be read.
    co_await outcome(with_.logins.summary(std::move(account)));
  });
}

void DesktopSettingsModel::checkForUpdates() {
  const auto shown = session();
  // A check has its own flag instead of busy, so settings can be changed while it runs.
  if (!with_.manualUpdates || !shown || !online() || state_.checkingUpdates) return;
  state_.checkingUpdates = true;
  listener_.changed();
  spawn(shared_from_this(), &DesktopSettingsModel::checking, shown->authorization);
}

Task<> DesktopSettingsModel::checking(Authorization authorization) {
  const auto visit = visit_;
  co_await with_.manualUpdates->check(std::move(authorization));
  co_await stopIfCancelled();
  // After clear() the flag belongs to the next account, which may have started a check of its own.
  if (visit_ != visit) co_return;
  state_.checkingUpdates = false;
  listener_.changed();
}

}  // namespace velmor
