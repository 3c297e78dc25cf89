#pragma once

#include <webkit/webkit.h>

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "core/task.h"
#include "desktop/web_route.h"
#include "platform/gobject.h"
#include "platform/preferences.h"

namespace velmor {

/// What a site stores in its pages, in a folder of its own for each owner.
class WebsiteData {
 public:
  /// The names of the site's preferences begin with `key`.
  WebsiteData(Preferences& preferences, std::filesystem::path folder, WebRoute route = {},
              std::string key = "app-profile.")
      : preferences_(preferences),
        folder_(std::move(folder)),
        route_(std::move(route)),
        key_(std::move(key)) {}

  /// For pages that take the place of all earlier ones. It keeps nothing (ephemeral) if the disk is full:
  /// what is stored then stays out of reach, unharmed. With room again, the next call gives the lasting one.
  Ref<WebKitNetworkSession> of(const std::string& ownerId);
  /// Whether there is a folder for the owner, who is named by the digest of their id.
  bool has(const std::string& digest) const { return preferences_.text(key_ + digest).has_value(); }
  /// The names of all its folders.
  std::set<std::string> profiles() const { return preferences_.textsUnder(key_); }
  /// For good. The owner is named by the digest of their id, and no page of theirs may be open.
  Task<> remove(std::string digest);

 private:
  /// Whether what is stored can be read.
  bool hasRoom() const;
  Ref<WebKitNetworkSession> open(const std::filesystem::path& data) const;
  Ref<WebKitNetworkSession> routed(WebKitNetworkSession* session) const;

  Preferences& preferences_;
  std::filesystem::path folder_;
  WebRoute route_;
  std::string key_;
  /// Of the last owner: two sessions over the same files would lose what their pages store.
  std::optional<std::pair<std::string, Ref<WebKitNetworkSession>>> open_;
};

/// Empties the folder of what none of these profiles is: a damaged preferences file forgets whose data lies
/// there. Also of pages that earlier versions kept in a cache. For the start, before any page opens.
void removeForgottenPages(const std::filesystem::path& folder, const std::set<std::string>& profiles);

}  // namespace velmor
