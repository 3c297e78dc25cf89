#include "bridge/shell_plugins.h"

namespace velmor {

void addUpdatesPlugin(Plugins& plugins, const NativeUpdates& updates) {
  plugins.add("VelmorUpdates", "status", [&updates](PageCall) -> Task<Json> { co_return updates.status(); });
}

}  // namespace velmor
