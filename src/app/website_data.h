#pragma once

#include <webkit/webkit.h>

#include <filesystem>
#include <optional>
#include <string>
#include <utility>

#include "core/task.h"
#include "desktop/web_route.h"
#include "platform/gobject.h"
#include "platform/preferences.h"

namespace velmor {

/// What the page stores in its view, in a folder of its own for each owner.
class WebsiteData {
 public:
  WebsiteData(Preferences& preferences, std::filesystem::path folder, WebRoute route = {})
      : preferences_(preferences), folder_(std::move(folder)), route_(std::move(route)) {}

  Ref<WebKitNetworkSession> of(const std::string& ownerId);
  /// For good. The owner is named by the digest of their id, and no page of theirs may be open.
  Task<> remove(std::string digest);

 private:
  Preferences& preferences_;
  std::filesystem::path folder_;
  WebRoute route_;
  /// Of the last owner: two sessions over the same files would lose what the page stores.
  std::optional<std::pair<std::string, Ref<WebKitNetworkSession>>> open_;
};

}  // namespace velmor
