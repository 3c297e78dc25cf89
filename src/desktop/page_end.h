#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// Lets the Tab key lead from the last element of a page to what is next to the page. The library moves the
/// focus there itself, and then gives the same key to the window, which would move it once more.
void leadOutOnce(GtkWidget* page);

}  // namespace velmor
