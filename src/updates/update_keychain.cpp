#include "updates/update_keychain.h"

#include <utility>

#include "core/update_failure.h"

namespace velmor {
namespace {

constexpr auto kReceiptKey = "receipt-key";

template <class T>
Task<T> answered(Task<T> work) {
  try {
    co_return co_await std::move(work);
  } catch (const KeyringUnavailable&) {
    throw UpdateFailure(UpdateFailure::Kind::configuration);
  }
}

}  // namespace

Task<std::optional<Bytes>> UpdateKeychain::load(std::string account) {
  co_return co_await answered(items_.load(std::move(account)));
}

Task<> UpdateKeychain::store(Bytes value, std::string account) {
  co_await answered(items_.store(std::move(value), std::move(account)));
}

Task<SymmetricKey> UpdateKeychain::receiptKey() {
  if (const auto stored = co_await load(kReceiptKey)) {
    if (stored->size() != SymmetricKey::kSize) throw UpdateFailure(UpdateFailure::Kind::configuration);
    co_return SymmetricKey(*stored);
  }
  const auto key = SymmetricKey::random();
  co_await store(Bytes(key.bytes().begin(), key.bytes().end()), kReceiptKey);
  co_return key;
}

}  // namespace velmor
