#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// An entry for a password. GTK's own tells every program that listens as a screen reader does what is typed,
/// and Orca speaks it aloud. This one tells them a dot for each character, as it shows them, until the person
/// has the password shown. So does `gtk_editable_get_text`: what was typed is in the entry's delegate.
GtkWidget* secretEntry();

}  // namespace velmor
