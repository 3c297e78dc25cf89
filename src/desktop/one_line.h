#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// Lets an entry take only the first line of what is pasted. A line that was copied whole brings its end
/// along, which a password would keep although nobody sees it.
inline void pasteOneLine(GtkWidget* entry) {
  g_object_set(gtk_editable_get_delegate(GTK_EDITABLE(entry)), "truncate-multiline", TRUE, nullptr);
}

}  // namespace velmor
