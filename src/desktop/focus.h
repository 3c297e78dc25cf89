#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// The focus of the widget's window, also while the person is in another one: the widgets don't tell it then.
inline GtkWidget* focusAround(GtkWidget* widget) {
  GtkRoot* window = gtk_widget_get_root(widget);
  return window ? gtk_root_get_focus(window) : nullptr;
}

/// Whether a person goes on in the widget, or in one below it, when they use its window.
inline bool holdsFocus(GtkWidget* widget) {
  GtkWidget* focus = focusAround(widget);
  return focus && (focus == widget || gtk_widget_is_ancestor(focus, widget));
}

/// Lets a person go on in the widget. The caret of an entry stays where it was.
inline void giveFocus(GtkWidget* widget) {
  GTK_IS_TEXT(widget) ? gtk_text_grab_focus_without_selecting(GTK_TEXT(widget))
                      : gtk_widget_grab_focus(widget);
}

}  // namespace velmor
