#include "bridge/gate.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "core/desktop_policy.h"

namespace velmor {
namespace {

using Methods = std::vector<std::string_view>;

struct Plugin {
  Methods methods;
  bool hasListeners = true;
};

const Methods& listenerMethods() {
  static const Methods methods = {"addListener", "removeListener", "removeAllListeners"};
  return methods;
}

const std::unordered_map<std::string_view, Plugin>& plugins() {
  static const std::unordered_map<std::string_view, Plugin> table = {
      {"VelmorAuth",
       {{"configure", "getLocalSession", "getSession", "getCredentials", "present", "getUserAttributes",
         "updateUserAttributes", "confirmUserAttribute", "sendUserAttributeVerificationCode",
         "resendUserAttributeCode", "signOut"}}},
      {"VelmorRuntime",
       {{"initialize", "setReady", "drainLinks", "openExternal", "openIntegration", "cancelIntegration",
         "openAccount", "billingAvailability", "openBillingWebsite"}}},
      {"VelmorUpdates", {{"status", "confirmLaunch"}, false}},
      {"VelmorOffline",
       {{"initialize", "list", "status", "save", "saveGroup", "removeGroup", "synchronizeSubscriptions",
         "setAutomatic", "cancel", "retry", "waitForJob", "removeReference", "addReference", "setBudget",
         "getManifest", "resolveAsset", "cacheResponse", "getCachedResponse"}}},
      {"VelmorContent", {{"fetchManifest", "resolveAsset"}}},
      {"VelmorArtifacts", {{"prime", "resolve"}}},
      {"VelmorFiles", {{"share", "preview"}}},
      {"VelmorSpeech",
       {{"capabilities", "prepareDictation", "startDictation", "finishDictation", "cancelDictation", "speak",
         "pause", "resume", "stop", "getState"}}},
      {"VelmorAutomation",
       {{"capabilities", "openConnection", "cancel", "open", "start", "getRun", "listRuns", "bindParent",
         "openSource", "skipSearch", "pauseRun"},
        false}},
      {"App", {{"getInfo", "getAppLanguage", "getLaunchUrl", "getState", "setAppearance"}}},
      {"Network", {{"getStatus"}}},
      {"Keyboard",
       {{"hide", "setAccessoryBarVisible", "setScroll", "setStyle", "setResizeMode", "getResizeMode"}}},
      {"PushNotifications",
       {{"register", "unregister", "checkPermissions", "requestPermissions", "getDeliveredNotifications",
         "removeAllDeliveredNotifications", "removeDeliveredNotifications"}}},
  };
  return table;
}

bool contains(const Methods& methods, std::string_view method) {
  return std::ranges::find(methods, method) != methods.end();
}

}  // namespace

bool allowsBridgeCall(std::string_view plugin, std::string_view method, bool isMainFrame,
                      const std::optional<Url>& url) {
  if (!isMainFrame || !DesktopPolicy::isLocalOrigin(url)) return false;
  const auto found = plugins().find(plugin);
  if (found == plugins().end()) return false;
  const auto& [methods, hasListeners] = found->second;
  return contains(methods, method) || (hasListeners && contains(listenerMethods(), method));
}

}  // namespace velmor
