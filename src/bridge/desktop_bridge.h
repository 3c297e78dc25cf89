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
#include "core/worker.h"
#include "vault/offline_vault.h"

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

  struct Collaborators {
    const NativeAuthSessionFence& fence;
    const MobileAccountCoordinator& accounts;
    Isolated<OfflineVault>& vault;
    WebSignIn& connections;
    const Plugins& plugins;
    NativeRuntime& runtime;
    const PageHost& host;
  };

  static std::shared_ptr<DesktopBridge> create(const Collaborators& with,
                                               NativeAuthSessionFence::Authorization authorization);

  const NativeAuthSessionFence::Authorization& authorization() const { return authorization_; }
  bool isCurrent() const { return with_.fence.isCurrent(authorization_); }

  void attach(Page page);
  void detach();

  const std::shared_ptr<DesktopMessageTransport>& transport() const { return transport_; }

  /// Tells the page, unless the session has moved on or it shows something else. Best effort.
  void emit(const std::string& plugin, const std::string& event, const Json& data) const;

 private:
  DesktopBridge(const Collaborators& with, NativeAuthSessionFence::Authorization authorization);
  void observeEvents();
  Task<> emitJob(std::string id);
  Task<Json> handle(std::string plugin, std::string method, Json options);

  Collaborators with_;
  const NativeAuthSessionFence::Authorization authorization_;
  std::shared_ptr<DesktopMessageTransport> transport_;
  std::shared_ptr<Integration> integration_;
  Page page_;
  std::vector<Observer> observers_;
};

}  // namespace velmor
