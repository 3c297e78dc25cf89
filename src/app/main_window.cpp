#include "app/main_window.h"

#include <algorithm>

#include "desktop/bring_to_front.h"
#include "desktop/sheet.h"
#include "desktop/undo_keys.h"

namespace velmor {
namespace {

constexpr int kWidth = 850;
constexpr int kHeight = 600;
// Part of the monitor belongs to the desktop's panels, and Wayland doesn't tell how much.
constexpr int kPanels = 100;

}  // namespace

MainWindow::MainWindow(GtkApplication* application, GtkWidget* content)
    : window_(Ref<GtkWidget>::keep(adw_application_window_new(application))) {
  gtk_window_set_title(window(), "Velmor.Law");
  gtk_window_set_hide_on_close(window(), TRUE);
  keepSheetsApart(window());
  addUndoKeys(window());

  GtkWidget* column = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  gtk_box_append(GTK_BOX(column), GTK_WIDGET(header_));
  gtk_widget_set_vexpand(content, TRUE);
  gtk_box_append(GTK_BOX(column), content);
  adw_application_window_set_content(ADW_APPLICATION_WINDOW(window_.get()), column);
}

MainWindow::~MainWindow() { gtk_window_destroy(window()); }

void MainWindow::present() {
  if (!gtk_widget_get_visible(window_.get())) fillScreen();
  bringToFront(window());
}

void MainWindow::fillScreen() {
  GListModel* monitors = gdk_display_get_monitors(gtk_widget_get_display(window_.get()));
  const auto monitor = Ref<GdkMonitor>::adopt(GDK_MONITOR(g_list_model_get_item(monitors, 0)));
  if (!monitor) return;
  GdkRectangle area;
  gdk_monitor_get_geometry(monitor.get(), &area);
  gtk_widget_set_size_request(window_.get(), std::min(kWidth, area.width - kPanels),
                              std::min(kHeight, area.height - kPanels));
  // The size serves where no window manager maximises.
  gtk_window_set_default_size(window(), area.width, area.height);
  gtk_window_maximize(window());
}

}  // namespace velmor
