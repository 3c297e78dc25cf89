#include "desktop/scrolling.h"

namespace velmor {

GtkWidget* scrolling(GtkWidget* content) {
  GtkWidget* made = gtk_scrolled_window_new();
  // A policy of "never" would let the longest text decide how wide the window is.
  gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(made), GTK_POLICY_EXTERNAL, GTK_POLICY_AUTOMATIC);
  gtk_scrolled_window_set_child(GTK_SCROLLED_WINDOW(made), content);
  return made;
}

}  // namespace velmor
