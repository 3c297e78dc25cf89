#pragma once

#include <gio/gio.h>

#include "platform/gobject.h"

namespace velmor {

/// What the menu bar lists. The items name actions of `DesktopCommands`, `MenuBar` and GTK's windows.
Ref<GMenuModel> mainMenu();

}  // namespace velmor
