#include "research/scc_credential_store.h"

#include <memory>
#include <utility>

#include "core/desktop_failure.h"
#include "core/notifications.h"
#include "core/record_json.h"
#include "core/spawn.h"
#include "core/text.h"
#include "identity/from_keyring.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestUsername = 320;
constexpr std::size_t kLongestPassword = 1024;

constexpr auto kPasswordNeeded = "Enter the SCC password when connecting or changing the username.";

bool isUsername(const std::string& text) { return !text.empty() && characterCount(text) <= kLongestUsername; }
bool isPassword(const std::string& text) { return !text.empty() && characterCount(text) <= kLongestPassword; }

template <class T>
Task<T> answered(Task<T> work, Files& files) {
  try {
    co_return co_await fromKeyring(std::move(work), files);
  } catch (const NativeAuthFailure& failure) {
    throw DesktopFailure::manual(failure.text());
  }
}

/// The login to save for what a person has typed.
SCCCredentials merged(const std::optional<SCCCredentials>& saved, SCCCredentials typed) {
  const bool keepsPassword = typed.password.empty();
  if (keepsPassword && (!saved || composed(saved->username) != composed(typed.username))) {
    throw DesktopFailure::manual(kPasswordNeeded);
  }
  if (keepsPassword) typed.password = saved->password;
  if (saved) typed.closePreviousSession = saved->closePreviousSession;
  return typed;
}

}  // namespace

Task<std::optional<SCCCredentials>> SCCCredentialStore::load(OfflineAccount account) {
  const auto turn = co_await turns_.next();
  co_return co_await read(account);
}

Task<std::optional<SCCCredentialSummary>> SCCCredentialStore::summary(OfflineAccount account) {
  const auto login = co_await load(std::move(account));
  if (!login) co_return std::nullopt;
  co_return SCCCredentialSummary{login->username, login->closePreviousSession};
}

Task<std::optional<SCCCredentials>> SCCCredentialStore::read(OfflineAccount account) {
  accounts_.ensureCurrent(account);
  const auto stored =
      co_await bound(AccountGuard{accounts_, account}, answered(keys_.load(account.directoryName()), files_));
  if (!stored) co_return std::nullopt;
  co_return fromJson<SCCCredentials>(parseJson(textOf(*stored)));
}

Task<> SCCCredentialStore::save(SCCCredentials login, OfflineAccount account) {
  const auto turn = co_await turns_.next();
  co_await write(std::move(login), std::move(account), true);
}

Task<> SCCCredentialStore::save(std::string username, std::string password, bool closePreviousSession,
                                OfflineAccount account) {
  SCCCredentials typed{trimmed(username), std::move(password), closePreviousSession};
  if (!isUsername(typed.username)) throw DesktopFailure::manual("Enter a valid SCC username.");
  if (!typed.password.empty() && !isPassword(typed.password)) {
    throw DesktopFailure::manual("The SCC password is too long.");
  }
  const auto turn = co_await turns_.next();
  const auto saved = co_await read(account);
  co_await write(merged(saved, std::move(typed)), account, true);
}

Task<> SCCCredentialStore::setClosePreviousSession(bool closePreviousSession, OfflineAccount account) {
  const auto turn = co_await turns_.next();
  auto saved = co_await read(account);
  if (!saved) throw DesktopFailure::manual("Save your SCC login first.");
  saved->closePreviousSession = closePreviousSession;
  co_await write(*std::move(saved), account, false);
}

Task<> SCCCredentialStore::write(SCCCredentials login, OfflineAccount account, bool isNew) {
  accounts_.ensureCurrent(account);
  if (!isUsername(login.username) || !isPassword(login.password)) throw DesktopFailure::invalidInput();
  co_await change(
      [this, secret = bytesOf(jsonText(login, DateForm::seconds)), item = account.directoryName()](
          OfflineKeyStore::Check check) -> Task<> { co_await keys_.store(secret, item, std::move(check)); },
      [this, account] { accounts_.ensureCurrent(account); }, {.isSaved = true, .isNew = isNew});
}

Task<> SCCCredentialStore::remove(OfflineAccount account) {
  const auto turn = co_await turns_.next();
  accounts_.ensureCurrent(account);
  co_await change(
      [this, item = account.directoryName()](OfflineKeyStore::Check check) -> Task<> {
        co_await keys_.remove(item, std::move(check));
      },
      [this, account] { accounts_.ensureCurrent(account); }, {.isSaved = false});
}

Task<> SCCCredentialStore::removeErased(std::string digest) {
  const auto turn = co_await turns_.next();
  co_await change(
      [this, digest](OfflineKeyStore::Check check) -> Task<> {
        co_await keys_.remove(digest, std::move(check));
      },
      [] {}, {.isSaved = false});
}

Task<> SCCCredentialStore::change(AsyncFunction<void(OfflineKeyStore::Check)> step,
                                  OfflineKeyStore::Check mayChange, SCCCredentialsChanged news) {
  const auto changes = std::make_shared<bool>(false);
  const auto check = [changes, mayChange = std::move(mayChange)] {
    mayChange();
    *changes = true;
  };
  auto work = spawnLasting([step = std::move(step), check, news, &files = files_]() -> Task<> {
    co_await answered(step(check), files);
    notify(news);
  });
  const std::stop_callback onCancel(co_await currentStop(), [&] {
    if (!*changes) work.cancel();
  });
  co_await work.toEnd();
}

}  // namespace velmor
