#pragma once

#include <adwaita.h>

namespace velmor {

/// A window of its own, in which the program's keys work.
inline GtkWidget* programWindow(const char* title) {
  GtkWidget* window = adw_window_new();
  gtk_window_set_title(GTK_WINDOW(window), title);
  if (auto* application = g_application_get_default()) {
    gtk_window_set_application(GTK_WINDOW(window), GTK_APPLICATION(application));
  }
  return window;
}

}  // namespace velmor
