#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// Shows where the focus is as long as the person works with the keyboard. GTK hides it after three seconds,
/// and whoever has looked away for longer has lost their place.
void keepFocusVisible(GtkWindow* window);

}  // namespace velmor
