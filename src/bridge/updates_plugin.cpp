#include "bridge/shell_plugins.h"
#include "updates/native_updates.h"

namespace velmor {

void addUpdatesPlugin(Plugins& plugins) {
  plugins.add("VelmorUpdates", "status",
              [](PageCall) -> Task<Json> { co_return NativeUpdates::shared().status(); });
}

}  // namespace velmor
