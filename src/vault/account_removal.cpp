/*
 * Removes an account's key, then its folder even if the key could not be removed, and reports the
 * key's failure last.
 */
#include "vault/account_removal.h"

#include "core/identifiers.h"

namespace velmor {

Task<> removeAccount(Isolated<OfflineVault>& vault, MobileAccountCoordinator& accounts,
                     std::string directoryName) {
  if (!isSha256Hex(directoryName)) throw OfflineError::unauthorized();
  const auto key = co_await outcome(accounts.removeKey(directoryName));
  co_await vault.run([&](OfflineVault& opened) { opened.removeFolder(directoryName); });
  key.value();
}

}  // namespace velmor
