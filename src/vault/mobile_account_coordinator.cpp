/*
 * Keeps at most one account active. activation_ says which account is wanted, current_ which one
 * is published for other threads, and turns_ lines up the keyring work. Deactivation waits for no
 * turn: it clears activation_ at once, and an activation under way notices at its next
 * requireWanted.
 */
#include "vault/mobile_account_coordinator.h"

#include <utility>

#include "core/identifiers.h"
#include "core/notifications.h"
#include "core/offline_error.h"
#include "core/text.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestOwnerId = 1024;

bool isOwnerId(const std::string& text) { return !text.empty() && characterCount(text) <= kLongestOwnerId; }

std::string keyItem(const std::string& directoryName) { return "key." + directoryName; }

}  // namespace

Task<> MobileAccountCoordinator::activateAccount(std::string ownerId) {
  if (!isOwnerId(ownerId)) throw OfflineError::unauthorized();
  if (!activation_ || activation_->ownerId != ownerId) {
    if (activation_) deactivate();
    const auto generation = newUuid();
    const auto work =
        spawn([this, ownerId, generation]() -> Task<> { co_await activate(ownerId, generation); });
    activation_ = {ownerId, generation, work};
  }
  co_await activation_->work;
}

Task<> MobileAccountCoordinator::activate(std::string ownerId, std::string generation) {
  const auto turn = co_await turns_.next();
  requireWanted(generation);
  const auto key = co_await outcome(keyOf(sha256Hex(ownerId)));
  // The wanted account may have changed while the keyring answered; without this second look a
  // deactivated owner would be published.
  requireWanted(generation);
  if (key.succeeded()) {
    publish(OfflineAccount{ownerId, generation, key.value()});
  } else {
    // Clears the failed attempt, so that the next call starts a new one instead of joining it.
    deactivate();
  }
  key.value();
}

void MobileAccountCoordinator::requireWanted(const std::string& generation) const {
  if (!activation_ || activation_->generation != generation) throw OfflineError::accountChanged();
}

Task<SymmetricKey> MobileAccountCoordinator::keyOf(std::string directoryName) {
  const auto stored = co_await keys_.load(keyItem(directoryName));
  if (stored) {
    if (stored->size() != SymmetricKey::kSize) throw OfflineError::corrupted();
    co_return SymmetricKey(*stored);
  }
  if (beforeNewKey_) co_await beforeNewKey_(directoryName);
  const auto key = SymmetricKey::random();
  // The key is stored before anyone gets it, so a failed store leaves no account working with a
  // key that would be lost.
  co_await keys_.store(Bytes(key.bytes().begin(), key.bytes().end()), keyItem(directoryName));
  co_return key;
}

void MobileAccountCoordinator::deactivate() {
  activation_.reset();
  publish(std::nullopt);
}

Task<> MobileAccountCoordinator::removeKey(std::string digest) {
  // Comes before the wait, so an activation under way gives up; any key it still stores is removed
  // in the turn after it.
  if (activation_ && sha256Hex(activation_->ownerId) == digest) deactivate();
  const auto turn = co_await turns_.next();
  co_await keys_.remove(keyItem(digest));
}

void MobileAccountCoordinator::publish(std::optional<OfflineAccount> account) {
  {
    const std::lock_guard lock(mutex_);
    current_ = std::move(account);
  }
  // The lock is released first: a listener calling requireAccount would need the same mutex.
  notify(MobileAccountChanged{});
}

OfflineAccount MobileAccountCoordinator::requireAccount() const {
  const std::lock_guard lock(mutex_);
  if (!current_) throw OfflineError::locked();
  return *current_;
}

void MobileAccountCoordinator::ensureCurrent(const OfflineAccount& account) const {
  const std::lock_guard lock(mutex_);
  // The generation also tells apart two activations of the same owner.
  if (!current_ || current_->ownerId != account.ownerId || current_->generation != account.generation) {
    throw OfflineError::accountChanged();
  }
}

}  // namespace velmor
