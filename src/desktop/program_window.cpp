#include "desktop/program_window.h"

#include <string>
#include <string_view>

#include "desktop/sheet.h"
#include "desktop/undo_keys.h"
#include "platform/gobject.h"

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
  keepSheetsApart(GTK_WINDOW(window));
  addUndoKeys(GTK_WINDOW(window));
  return window;
}

void keepFromMinimizing(GtkWidget* programWindow) {
  gtk_widget_action_set_enabled(programWindow, "window.minimize", FALSE);
  char* layout = nullptr;
  g_object_get(gtk_settings_get_default(), "gtk-decoration-layout", &layout, nullptr);
  const GText owned(layout);
  std::string buttons = layout ? layout : "";
  constexpr std::string_view kMinimize = "minimize";
  if (const auto place = buttons.find(kMinimize); place != std::string::npos) {
    buttons.erase(place, kMinimize.size());
  }
  GtkWidget* header = gtk_widget_get_first_child(adw_window_get_content(ADW_WINDOW(programWindow)));
  adw_header_bar_set_decoration_layout(ADW_HEADER_BAR(header), buttons.c_str());
}

}  // namespace velmor
