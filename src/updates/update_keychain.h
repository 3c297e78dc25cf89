#pragma once

#include <optional>
#include <string>

#include "core/task.h"
#include "platform/crypto.h"
#include "platform/keyring.h"

namespace velmor {

/// The secrets and small records of updates. A keyring that gives no answer fails every call with
/// `UpdateFailure::configuration`; "no such item" is always an answer. Main loop only.
class UpdateKeychain {
 public:
  static constexpr auto kService = "law.velmor.desktop.updates.v1";

  /// `items` must outlive this. Give it the quiet form of the keyring of that service: only what the person
  /// asked for may bring up the system's prompt, and for that it is enough to await `receiptKey` of an
  /// `UpdateKeychain` over the form that prompts.
  explicit UpdateKeychain(OfflineKeyStore& items) : items_(items) {}

  /// None only when the item certainly does not exist.
  Task<std::optional<Bytes>> load(std::string account);
  Task<> store(Bytes value, std::string account);

  /// The key that authenticates the files of the update store; made when there is none yet. An item of a
  /// wrong length stays as it is and fails with `UpdateFailure::configuration`.
  Task<SymmetricKey> receiptKey();

 private:
  OfflineKeyStore& items_;
};

}  // namespace velmor
