#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// Lets a person go on in the widget. The caret of an entry stays where it was.
inline void giveFocus(GtkWidget* widget) {
  GTK_IS_TEXT(widget) ? gtk_text_grab_focus_without_selecting(GTK_TEXT(widget))
                      : gtk_widget_grab_focus(widget);
}

}  // namespace velmor
