#include "desktop/program_window.h"

#include "desktop/undo_keys.h"

namespace velmor {

GtkWidget* programWindow(const char* title, std::initializer_list<GtkWidget*> parts) {
  GtkWidget* column = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  gtk_box_append(GTK_BOX(column), adw_header_bar_new());
  for (GtkWidget* part : parts) gtk_box_append(GTK_BOX(column), part);

  GtkWidget* window = adw_window_new();
  gtk_window_set_title(GTK_WINDOW(window), title);
  adw_window_set_content(ADW_WINDOW(window), column);
  if (auto* application = g_application_get_default()) {
    gtk_window_set_application(GTK_WINDOW(window), GTK_APPLICATION(application));
  }
  addUndoKeys(GTK_WINDOW(window));
  return window;
}

}  // namespace velmor
