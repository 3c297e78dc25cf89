#pragma once

#include <map>
#include <memory>
#include <string>

#include "auth/session_fence.h"
#include "bridge/integration.h"
#include "core/json.h"
#include "core/task.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// One request of the page, after it was admitted.
struct PageCall {
  std::string method;
  Json options;
  /// The session the page was built for, and its unlocked offline account.
  NativeAuthSessionFence::Authorization authorization;
  OfflineAccount account;
  /// The page's own.
  std::shared_ptr<Integration> integration;
};

/// What the page can ask for, by plug-in and method. Everything else is answered as unsupported.
class Plugins {
 public:
  using Method = AsyncFunction<Json(PageCall)>;

  void add(const std::string& plugin, const std::string& method, Method answer);
  /// Serves every method of the plug-in that has no entry of its own.
  void addOthers(const std::string& plugin, Method answer);

  Task<Json> call(std::string plugin, PageCall call) const;

 private:
  std::map<std::pair<std::string, std::string>, Method> methods_;
};

}  // namespace velmor
