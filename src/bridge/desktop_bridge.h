#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "auth/session_fence.h"
#include "bridge/message_transport.h"
#include "bridge/plugins.h"
#include "core/json.h"
#include "core/notifications.h"

namespace velmor {

/// The native side of the page for one session: serves its requests and tells it what happens. A page of
/// another session gets a bridge of its own.
class DesktopBridge : public std::enable_shared_from_this<DesktopBridge> {
 public:
  /// What the bridge needs of the page.
  struct Page {
    /// The address the page shows now.
    std::function<std::string()> url;
    std::function<void(const std::string& script)> run;
  };

  static std::shared_ptr<DesktopBridge> create(const NativeAuthSessionFence& fence, const Plugins& plugins,
                                               NativeAuthSessionFence::Authorization authorization);

  const NativeAuthSessionFence::Authorization& authorization() const { return authorization_; }
  bool isCurrent() const { return fence_.isCurrent(authorization_); }

  void attach(Page page);
  void detach();

  const std::shared_ptr<DesktopMessageTransport>& transport() const { return transport_; }

  /// Tells the page, unless the session has moved on or it shows something else. Best effort.
  void emit(const std::string& plugin, const std::string& event, const Json& data) const;

 private:
  DesktopBridge(const NativeAuthSessionFence& fence, const Plugins& plugins,
                NativeAuthSessionFence::Authorization authorization);
  void observeEvents();
  Task<Json> handle(std::string plugin, std::string method, Json options);

  const NativeAuthSessionFence& fence_;
  const Plugins& plugins_;
  const NativeAuthSessionFence::Authorization authorization_;
  std::shared_ptr<DesktopMessageTransport> transport_;
  Page page_;
  std::vector<Observer> observers_;
};

}  // namespace velmor
