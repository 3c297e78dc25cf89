#pragma once

#include <optional>
#include <string>

#include "auth/session_fence.h"
#include "bridge/page_host.h"
#include "core/json.h"
#include "core/native_runtime.h"
#include "core/spawn.h"
#include "desktop/web_sign_in.h"

namespace velmor {

/// Connects an outside service on a page of ours in a window of its own, one at a time for each page.
class Integration {
 public:
  /// `host` shows the page, and `runtime` hands over the link with which the service answers.
  Integration(WebSignIn& window, const PageHost& host, NativeRuntime& runtime)
      : window_(window), host_(host), runtime_(runtime) {}

  /// Answers the page once the service is connected; its link has then reached the runtime hub.
  Task<Json> open(Json options, SessionGuard session);
  /// Closes the window, if one is open: its call fails with `DesktopFailure::cancelled`.
  void cancel();

 private:
  WebSignIn& window_;
  const PageHost& host_;
  NativeRuntime& runtime_;
  std::optional<Running<std::string>> connecting_;
};

}  // namespace velmor
