#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// Keeps a page from presses on what pops up over it. GTK gives it those on a bubble that has opened under
/// the resting pointer, and the library takes their place in the bubble for one on the page.
void keepFromPopoverPresses(GtkWidget* page);

}  // namespace velmor
