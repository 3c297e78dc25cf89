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

template <class Plugin>
using PluginMethod = Task<Json> (Plugin::*)(PageCall);

/// What the page can ask for, by plug-in and method. Everything else is answered as unsupported.
class Plugins {
 public:
  /// Serves the plug-in with methods of an object that holds what they need. What holds for all of them
  /// stands in the object's `answer(method, call)`, if it has one.
  template <class Plugin>
  void add(const std::string& name, Plugin plugin,
           std::initializer_list<std::pair<const char*, PluginMethod<Plugin>>> methods) {
    const auto shared = std::make_shared<Plugin>(std::move(plugin));
    for (const auto& [method, answer] : methods) {
      methods_[{name, method}] = [shared, answer](PageCall call) -> Task<Json> {
        if constexpr (requires { &Plugin::answer; }) {
          co_return co_await shared->answer(answer, std::move(call));
        } else {
          co_return co_await ((*shared).*answer)(std::move(call));
        }
      };
    }
  }

  Task<Json> call(std::string plugin, PageCall call) const;

 private:
  std::map<std::pair<std::string, std::string>, AsyncFunction<Json(PageCall)>> methods_;
};

}  // namespace velmor
