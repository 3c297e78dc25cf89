#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// Holds the column in the middle of the room there is. The notice, somewhere inside the column, doesn't
/// count for that, so nothing above it moves when it comes and goes.
GtkWidget* centred(GtkWidget* column, GtkWidget* notice);

}  // namespace velmor
