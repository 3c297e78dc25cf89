#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// A box whose parts stand beside one another and, where that is too narrow for them, on as many lines as
/// they need: in large text, or in a window that the desktop has made small.
GtkWidget* wrappingLine();
void setSpacing(GtkWidget* wrappingLine, int spacing);

}  // namespace velmor
