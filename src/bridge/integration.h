#pragma once

#include <optional>
#include <string>

#include "auth/session_fence.h"
#include "core/json.h"
#include "core/spawn.h"
#include "desktop/web_sign_in.h"

namespace velmor {

/// Connects an outside service on a page of ours in a window of its own, one at a time for each page.
class Integration {
 public:
  explicit Integration(WebSignIn& window) : window_(window) {}

  /// Answers the page once the service is connected; its link has then reached the runtime hub.
  Task<Json> open(Json options, SessionGuard session);
  /// Closes the window, if one is open: its call fails with `DesktopFailure::cancelled`.
  void cancel();

 private:
  WebSignIn& window_;
  std::optional<Running<std::string>> connecting_;
};

}  // namespace velmor
