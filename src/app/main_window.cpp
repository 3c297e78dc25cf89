#include "app/main_window.h"

#include <algorithm>

#include "desktop/bring_to_front.h"
#include "desktop/first_focus.h"
#include "desktop/sheet.h"
#include "desktop/undo_keys.h"

namespace velmor {
namespace {

/// Half of a small screen: desktops that put windows side by side cut off whatever wants more.
constexpr int kWidth = 640;
constexpr int kHeight = 600;

}  // namespace

MainWindow::MainWindow(GtkApplication* application, GtkWidget* content)
    : window_(Ref<GtkWidget>::keep(adw_application_window_new(application))) {
  gtk_window_set_title(window(), "Velmor.Law");
  gtk_window_set_hide_on_close(window(), TRUE);
  connect<void(GtkWidget*)>(window_.get(), "realize", [this](auto*) {
    connect<void(GdkToplevel*, GdkToplevelSize*)>(gtk_native_get_surface(GTK_NATIVE(window())),
                                                  "compute-size",
                                                  [this](auto* surface, auto* size) { fit(surface, size); });
  });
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
  if (!gtk_widget_get_realized(window_.get())) telling_ = tellFirstFocus(window());
  if (!gtk_widget_get_visible(window_.get())) fillScreen();
  bringToFront(window());
}

/// Takes no more room than there is: only here the desktop tells what its panels leave, in the window's own
/// measure.
void MainWindow::fit(GdkToplevel* surface, GdkToplevelSize* size) const {
  int width = 0;
  int height = 0;
  gdk_toplevel_size_get_bounds(size, &width, &height);
  width = std::min(kWidth, width);
  height = std::min(kHeight, height);
  int widthBefore = 0;
  int heightBefore = 0;
  gtk_widget_get_size_request(window_.get(), &widthBefore, &heightBefore);
  if (width == widthBefore && height == heightBefore) return;
  gtk_widget_set_size_request(window_.get(), width, height);
  // GTK has answered already, for the size before.
  g_signal_emit_by_name(surface, "compute-size", size);
}

void MainWindow::fillScreen() {
  GListModel* monitors = gdk_display_get_monitors(gtk_widget_get_display(window_.get()));
  const auto monitor = Ref<GdkMonitor>::adopt(GDK_MONITOR(g_list_model_get_item(monitors, 0)));
  if (!monitor) return;
  GdkRectangle area;
  gdk_monitor_get_geometry(monitor.get(), &area);
  // The size serves where no window manager maximises.
  gtk_window_set_default_size(window(), area.width, area.height);
  gtk_window_maximize(window());
}

}  // namespace velmor
