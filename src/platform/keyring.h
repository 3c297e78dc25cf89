#pragma once

#include <optional>
#include <string>

#include "core/bytes.h"
#include "core/task.h"

namespace velmor {

/// The keyring gave no answer: it is locked, its unlock prompt was dismissed, or there is none. Never to
/// be read as "no such item".
class KeyringUnavailable : public std::exception {
 public:
  const char* what() const noexcept override { return "the keyring is unavailable"; }
};

/// A store of small secrets by name.
class OfflineKeyStore {
 public:
  virtual ~OfflineKeyStore() = default;
  /// None only when the item certainly does not exist. Throws `KeyringUnavailable`.
  virtual Task<std::optional<Bytes>> load(std::string account) = 0;
  /// Creates the item or replaces its bytes. Throws `KeyringUnavailable`.
  virtual Task<> store(Bytes secret, std::string account) = 0;
  /// A missing item is no failure. Throws `KeyringUnavailable`.
  virtual Task<> remove(std::string account) = 0;
};

}  // namespace velmor
