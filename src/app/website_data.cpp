/*
 * Gives an owner's page its own WebKit session over a private folder, and deletes that folder
 * again. The preferences map the digest of the owner's id to a random folder name.
 */
#include "app/website_data.h"

#include "core/identifiers.h"
#include "core/worker.h"
#include "platform/crypto.h"
#include "platform/files.h"

namespace velmor {
namespace {

std::string profileOf(const std::string& digest) { return "app-profile." + digest; }

}  // namespace

Ref<WebKitNetworkSession> WebsiteData::of(const std::string& ownerId) {
  const auto digest = sha256Hex(ownerId);
  if (open_ && open_->first == digest) return open_->second;
  const auto stored = preferences_.text(profileOf(digest));
  // Just a UUID is accepted as a folder name, because `remove` deletes whatever the name leads to.
  const auto profile = stored && isUuid(*stored) ? *stored : newUuid();
  if (stored != profile) preferences_.set(profileOf(digest), profile);

  const auto data = folder_ / profile;
  createPrivateFolder(data);
  const auto cache = data / "cache";
  open_ = {digest, Ref<WebKitNetworkSession>::adopt(webkit_network_session_new(data.c_str(), cache.c_str()))};
  route_.applyTo(open_->second.get());
  return open_->second;
}

Task<> WebsiteData::remove(std::string digest) {
  if (open_ && open_->first == digest) open_.reset();
  const auto profile = preferences_.text(profileOf(digest));
  if (!profile || !isUuid(*profile)) co_return;
  co_await onWorker([data = folder_ / *profile] { std::filesystem::remove_all(data); });
  // Comes after the deletion: if that throws, the name is still there for another try.
  preferences_.remove(profileOf(digest));
}

}  // namespace velmor
