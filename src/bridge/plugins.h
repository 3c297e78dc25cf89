#pragma once

#include <initializer_list>
#include <map>
#include <memory>
#include <string>
#include <utility>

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
  SessionGuard session;
  OfflineAccount account;
  /// The page's own.
  std::shared_ptr<Integration> integration;
};

/// What the page can ask for, by plug-in and method. Everything else is answered as unsupported.
class Plugins {
 public:
  using Method = AsyncFunction<Json(PageCall)>;
  template <class Plugin>
  using MethodOf = std::pair<const char*, Task<Json> (Plugin::*)(PageCall)>;

  /// Serves the plug-in with methods of an object that holds what they need.
  template <class Plugin>
  void add(const std::string& name, Plugin plugin, std::initializer_list<MethodOf<Plugin>> methods) {
    const auto shared = std::make_shared<Plugin>(std::move(plugin));
    for (const auto& [method, answer] : methods) {
      add(name, method, [shared, answer](PageCall call) -> Task<Json> {
        co_return co_await ((*shared).*answer)(std::move(call));
      });
    }
  }
  void add(const std::string& plugin, const std::string& method, Method answer);
  /// Serves every method of the plug-in that has no entry of its own.
  void addOthers(const std::string& plugin, Method answer);

  Task<Json> call(std::string plugin, PageCall call) const;

 private:
  std::map<std::pair<std::string, std::string>, Method> methods_;
};

}  // namespace velmor
