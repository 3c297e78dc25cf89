#include "browser/scc_browser_window.h"

#include <utility>

#include "desktop/bring_to_front.h"
#include "desktop/program_window.h"
#include "desktop/scrolling.h"

namespace velmor {
namespace {

constexpr int kWidth = 1200;
constexpr int kHeight = 850;
constexpr int kLowestPage = 240;  // With the controls, what a low screen has room for.
constexpr int kUsualPage = 640;

GtkWidget* newWindow(GtkWidget* controls, GtkWidget* room) {
  gtk_widget_set_vexpand(room, TRUE);
  gtk_widget_set_vexpand(controls, FALSE);
  gtk_widget_set_size_request(room, -1, kLowestPage);
  GtkWidget* column = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  for (GtkWidget* part : {controls, room}) {
    gtk_widget_add_css_class(part, "screen");
    gtk_box_append(GTK_BOX(column), part);
  }
  // Later versions of GTK would not let the controls stand on more lines in a window that is narrow and high.
  GtkWidget* content = scrolling(column);
  gtk_widget_set_vexpand(content, TRUE);

  GtkWidget* window = programWindow("SCC Online — Computer Use", {content});
  gtk_window_set_default_size(GTK_WINDOW(window), kWidth, kHeight);
  gtk_window_set_hide_on_close(GTK_WINDOW(window), TRUE);
  return window;
}

}  // namespace

SCCBrowserWindow::SCCBrowserWindow(std::function<Row()> controls)
    : controls_(std::move(controls)),
      room_(adw_bin_new()),
      window_(Ref<GtkWidget>::keep(newWindow(controls_.widget(), room_))) {}

SCCBrowserWindow::~SCCBrowserWindow() { gtk_window_destroy(window()); }

void SCCBrowserWindow::showPage(GtkWidget* page) {
  if (adw_bin_get_child(ADW_BIN(room_)) == page) return;
  adw_bin_set_child(ADW_BIN(room_), page);
  // The pages of a window that nobody has seen yet would have no size, and the site would lay them out so.
  const bool isSeen = gtk_widget_get_mapped(room_) == TRUE;
  if (page && !isSeen && gtk_widget_get_width(page) == 0) {
    gtk_widget_allocate(page, kWidth, kUsualPage, -1, nullptr);
  }
}

void SCCBrowserWindow::bringToFront() { velmor::bringToFront(window()); }

void SCCBrowserWindow::showBehind() {
  // A window that is simply shown takes the focus, and the person's typing with it.
  if (gtk_widget_get_visible(window_.get()) || !canMinimize(gtk_widget_get_display(window_.get()))) return;
  gtk_window_minimize(window());
  gtk_widget_set_visible(window_.get(), TRUE);
}

bool SCCBrowserWindow::isActive() const {
  const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
  for (GList* item = windows.get(); item; item = item->next) {
    auto* each = GTK_WINDOW(item->data);
    if (isPartOf(each, window()) && isInUse(each)) return true;
  }
  return false;
}

}  // namespace velmor
