#include "bridge/shell_plugins.h"
#include "core/desktop_policy.h"

namespace velmor {
namespace {

struct UpdatesPlugin {
  NativeUpdates& updates;

  Task<Json> status(PageCall) { co_return updates.status(); }

  Task<Json> confirmLaunch(PageCall call) {
    co_await updates.confirmLaunch(DesktopPolicy::requiredString("nativeLaunchNonce", call.options));
    co_return {{"confirmed", true}};
  }
};

}  // namespace

void addUpdatesPlugin(Plugins& plugins, NativeUpdates& updates) {
  plugins.add("VelmorUpdates", UpdatesPlugin{updates},
              {{"status", &UpdatesPlugin::status}, {"confirmLaunch", &UpdatesPlugin::confirmLaunch}});
}

}  // namespace velmor
