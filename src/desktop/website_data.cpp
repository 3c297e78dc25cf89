#include "desktop/website_data.h"

#include <vector>

#include "core/clock.h"
#include "core/identifiers.h"
#include "core/outcome.h"
#include "core/spawn.h"
#include "core/worker.h"
#include "platform/crypto.h"
#include "platform/files.h"
#include "platform/gio.h"
#include "platform/transit_file.h"

namespace velmor {
namespace {

// The library writes its cache a second late, also after it was cleared.
constexpr std::chrono::milliseconds kLastWrites{1500};

// With less the library can't read what pages have stored, takes it for nothing, and deletes it.
constexpr std::size_t kRoomToRead = 1 << 18;

Task<> clear(Ref<WebKitNetworkSession> session) {
  auto* manager = webkit_network_session_get_website_data_manager(session.get());
  co_await gioCall<void>(
      [manager](auto* cancellable, auto ready, auto data) {
        webkit_website_data_manager_clear(manager, WEBKIT_WEBSITE_DATA_ALL, 0, cancellable, ready, data);
      },
      [](GObject* source, GAsyncResult* result, GError** error) {
        webkit_website_data_manager_clear_finish(WEBKIT_WEBSITE_DATA_MANAGER(source), result, error);
      });
}

}  // namespace

Ref<WebKitNetworkSession> WebsiteData::of(const std::string& ownerId) {
  const auto digest = sha256Hex(ownerId);
  // Once no page is open, the library reads what is stored from the disk again.
  const bool canLast = hasRoom();
  const bool isOpen = open_ && open_->first == digest;
  if (isOpen && canLast != webkit_network_session_is_ephemeral(open_->second.get())) return open_->second;
  if (!canLast) {
    open_ = {digest, routed(webkit_network_session_new_ephemeral())};
    return open_->second;
  }
  const auto key = key_ + digest;
  const auto stored = preferences_.text(key);
  const auto profile = stored && isUuid(*stored) ? *stored : newUuid();
  if (stored != profile) preferences_.set(key, profile);
  open_ = {digest, open(folder_ / profile)};
  return open_->second;
}

bool WebsiteData::hasRoom() const {
  // The system tells how much is free, but not how much of it this person may take.
  return attempt([this] {
    createPrivateFolder(folder_);
    const TransitFile room(folder_, "room-", Bytes(kRoomToRead));
  });
}

Ref<WebKitNetworkSession> WebsiteData::routed(WebKitNetworkSession* session) const {
  route_.applyTo(session);
  return Ref<WebKitNetworkSession>::adopt(session);
}

Ref<WebKitNetworkSession> WebsiteData::open(const std::filesystem::path& data) const {
  createPrivateFolder(data);
  const auto cache = data / "cache";
  auto session = routed(webkit_network_session_new(data.c_str(), cache.c_str()));
  // The library would put passwords into the keyring, where neither a sign-out nor the account's end finds
  // them.
  webkit_network_session_set_persistent_credential_storage_enabled(session.get(), FALSE);
  webkit_cookie_manager_set_persistent_storage(webkit_network_session_get_cookie_manager(session.get()),
                                               (data / "cookies.sqlite").c_str(),
                                               WEBKIT_COOKIE_PERSISTENT_STORAGE_SQLITE);
  return session;
}

Task<> WebsiteData::remove(std::string digest) {
  if (open_ && open_->first == digest) {
    co_await clear(std::exchange(open_, std::nullopt)->second);
    // What it still holds of the pages would bring the folder back.
    co_await Clock::system().sleep(kLastWrites);
  }
  const auto key = key_ + digest;
  const auto profile = preferences_.text(key);
  if (!profile) co_return;
  if (isUuid(*profile)) {
    co_await onWorker([data = folder_ / *profile] { std::filesystem::remove_all(data); });
  }
  if (preferences_.text(key) == profile) preferences_.remove(key);
}

void removeForgottenPages(const std::filesystem::path& folder, const std::set<std::string>& profiles) {
  std::error_code absent;
  const std::filesystem::directory_iterator entries(folder, absent);
  std::vector<std::filesystem::path> forgotten(begin(entries), end(entries));
  for (auto& entry : forgotten) {
    if (!profiles.contains(entry.filename())) continue;
    // A page may want its place at once.
    const auto cache = entry / "cache" / "WebKitCache";
    entry = folder / newUuid();
    std::filesystem::rename(cache, entry, absent);
  }
  spawn([forgotten]() -> Task<> {
    co_await onWorker([forgotten] {
      std::error_code stays;  // Until the next start.
      for (const auto& entry : forgotten) std::filesystem::remove_all(entry, stays);
    });
  });
}

}  // namespace velmor
