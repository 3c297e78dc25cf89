#pragma once

#include <gtk/gtk.h>

#include <filesystem>
#include <optional>
#include <string>

#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// Asks where to save a file of this name, and once more before it takes the place of another one. None when
/// the person would rather not. The dialog closes with the task and with its parent. Throws
/// `DesktopFailure::manual` for a place that only other programs can reach.
Task<std::optional<std::filesystem::path>> askWhereToSave(Ref<GtkWindow> parent, std::string name);

}  // namespace velmor
