#pragma once

#include "bridge/plugins.h"

namespace velmor {

/// `VelmorRuntime`: start-up, links, outside addresses.
void addRuntimePlugin(Plugins& plugins);
/// `App`, `Network` and `Keyboard`, by which the page knows the device it runs on.
void addDevicePlugins(Plugins& plugins);
/// `VelmorAuth`.
void addAuthPlugin(Plugins& plugins);
/// `VelmorUpdates`.
void addUpdatesPlugin(Plugins& plugins);

}  // namespace velmor
