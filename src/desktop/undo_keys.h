#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// Lets the keys of "Undo" and "Redo" work in the window's web pages, where the library leaves them out. A
/// page that has an editor of its own comes first.
void addUndoKeys(GtkWindow* window);

}  // namespace velmor
