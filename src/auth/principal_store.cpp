/*
 * Stores two keyring items, the user as JSON and the lock as one byte, through `read` and `write`,
 * which share `known_`. Both drop an item from it before they ask the keyring and enter it again
 * only after success, so a failed call leaves the content unknown and the next write goes through.
 */
#include "auth/principal_store.h"

#include <utility>

#include "identity/from_keyring.h"

namespace velmor {
namespace {

constexpr auto kPrincipal = "verified-owner";
constexpr auto kLock = "logout-lock";
const Bytes kLocked{1};
const Bytes kUnlocked{0};

}  // namespace

Task<std::optional<NativePrincipal>> AuthPrincipalStore::load() {
  const auto item = co_await read(kPrincipal);
  if (!item) co_return std::nullopt;
  const Json form = parseJson(textOf(*item));
  co_return NativePrincipal{.userId = form.at("userId").get<std::string>(),
                            .username = form.at("username").get<std::string>()};
}

Task<> AuthPrincipalStore::save(NativePrincipal principal) {
  co_await write(kPrincipal, bytesOf(principal.payload().dump()));
}

Task<> AuthPrincipalStore::remove() { co_await write(kPrincipal, std::nullopt); }

// A missing item compares unequal, so a keyring without the lock item counts as unlocked.
Task<bool> AuthPrincipalStore::logoutLocked() { co_return co_await read(kLock) == kLocked; }

Task<> AuthPrincipalStore::setLogoutLocked(bool locked) {
  co_await write(kLock, locked ? kLocked : kUnlocked);
}

Task<AuthPrincipalStore::Value> AuthPrincipalStore::read(std::string item) {
  known_.erase(item);
  co_return known_[item] = co_await fromKeyring(keys_.load(item));
}

Task<> AuthPrincipalStore::write(std::string item, Value value) {
  const auto known = known_.find(item);
  // An entry without a value means that the item is known to be absent, so removing it again skips
  // the keyring; no entry means that nothing is known.
  if (known != known_.end() && known->second == value) co_return;
  known_.erase(item);
  if (value) {
    co_await fromKeyring(keys_.store(*value, item));
  } else {
    co_await fromKeyring(keys_.remove(item));
  }
  known_[item] = std::move(value);
}

}  // namespace velmor
