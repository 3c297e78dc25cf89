#pragma once

#include <gtk/gtk.h>

#include "core/spawn.h"

namespace velmor {

/// Tells a screen reader once more where a person is in the program's first window, which has just appeared.
/// What GTK itself tells before the desktop has answered it gets lost. The window must outlive the task.
Running<> tellFirstFocus(GtkWindow* window);

}  // namespace velmor
