/*
 * Centres a column in its parent through a custom GTK layout that leaves the height of the notice
 * out of the sum. `centred` stores the notice on the parent, where `allocate` finds it again.
 */
#include "auth/authentication_layout.h"

#include <adwaita.h>

#include <algorithm>

namespace velmor {
namespace {

// The layout of `centred`, whose one child is the column.

GtkSizeRequestMode growsWithWidth(GtkWidget*) { return GTK_SIZE_REQUEST_HEIGHT_FOR_WIDTH; }

void measure(GtkWidget* room, GtkOrientation orientation, int across, int* least, int* wished, int*, int*) {
  gtk_widget_measure(gtk_widget_get_first_child(room), orientation, across, least, wished, nullptr, nullptr);
}

void allocate(GtkWidget* room, int width, int height, int) {
  GtkWidget* column = gtk_widget_get_first_child(room);
  int wished = 0;
  gtk_widget_measure(column, GTK_ORIENTATION_VERTICAL, width, nullptr, &wished, nullptr, nullptr);
  GtkAllocation place{0, 0, width, std::min(wished, height)};
  // Only laid out does the notice know its height.
  gtk_widget_size_allocate(column, &place, -1);
  auto* notice = static_cast<GtkWidget*>(g_object_get_data(G_OBJECT(room), "notice"));
  // In a height of 800, a column of 500 with a notice of 40 starts at (800 - 500 + 40) / 2 = 170,
  // just as one of 460 without it.
  const int above = (height - place.height + gtk_widget_get_height(notice)) / 2;
  // Keeps the column's end inside when little room is left.
  place.y = std::min(above, height - place.height);
  gtk_widget_size_allocate(column, &place, -1);
}

}  // namespace

GtkWidget* centred(GtkWidget* column, GtkWidget* notice) {
  GtkWidget* room = adw_bin_new();
  adw_bin_set_child(ADW_BIN(room), column);
  g_object_set_data(G_OBJECT(room), "notice", notice);
  gtk_widget_set_layout_manager(room, gtk_custom_layout_new(growsWithWidth, measure, allocate));
  return room;
}

}  // namespace velmor
