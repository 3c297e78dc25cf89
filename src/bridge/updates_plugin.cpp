#include "bridge/shell_plugins.h"
#include "core/desktop_policy.h"

namespace velmor {

void addUpdatesPlugin(Plugins& plugins, NativeUpdates& updates) {
  plugins.add("VelmorUpdates", "status", [&updates](PageCall) -> Task<Json> { co_return updates.status(); });
  plugins.add("VelmorUpdates", "confirmLaunch", [&updates](PageCall call) -> Task<Json> {
    co_await updates.confirmLaunch(DesktopPolicy::requiredString("nativeLaunchNonce", call.options));
    co_return {{"confirmed", true}};
  });
}

}  // namespace velmor
