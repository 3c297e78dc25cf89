/*
 * Stores each person's device as JSON in a keyring item named after the digest of the user id, so
 * that the item's name does not show the id.
 */
#include "identity/remembered_device.h"

#include "core/record_json.h"
#include "identity/from_keyring.h"
#include "platform/crypto.h"

namespace velmor {
namespace {

/// The keyring shows the names of its items to whoever looks.
std::string itemOf(const std::string& digest) { return "device." + digest; }

}  // namespace

Task<std::optional<RememberedDevice>> RememberedDevices::find(std::string userId) {
  // `outcome` turns a keyring failure into a value, so it ends like a missing item and does not
  // throw.
  const auto item = co_await outcome(keys_.load(itemOf(sha256Hex(userId))));
  if (!item.succeeded() || !item.value()) co_return std::nullopt;
  try {
    co_return fromJson<RememberedDevice>(parseJson(textOf(*item.value())));
  } catch (const Json::exception&) {
    co_return std::nullopt;
  }
}

Task<> RememberedDevices::keep(std::string userId, RememberedDevice device) {
  co_await fromKeyring(keys_.store(bytesOf(jsonText(device, DateForm::iso)), itemOf(sha256Hex(userId))));
}

Task<> RememberedDevices::forget(std::string digest) { co_await keys_.remove(itemOf(digest)); }

}  // namespace velmor
