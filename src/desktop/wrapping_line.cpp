#include "desktop/wrapping_line.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace velmor {
namespace {

constexpr auto kUsualLayout = "velmor-usual-layout";

struct Size {
  int least = 0;
  int wished = 0;
};

Size widthOf(GtkWidget* part) {
  Size width;
  gtk_widget_measure(part, GTK_ORIENTATION_HORIZONTAL, -1, &width.least, &width.wished, nullptr, nullptr);
  return width;
}

int heightOf(GtkWidget* part, int width) {
  int wished = 0;
  gtk_widget_measure(part, GTK_ORIENTATION_VERTICAL, width, nullptr, &wished, nullptr, nullptr);
  return wished;
}

/// How the parts stand as long as there is room for all.
GtkLayoutManager* usualLayout(GtkWidget* line) {
  return GTK_LAYOUT_MANAGER(g_object_get_data(G_OBJECT(line), kUsualLayout));
}

Size usualWidth(GtkWidget* line) {
  Size width;
  gtk_layout_manager_measure(usualLayout(line), line, GTK_ORIENTATION_HORIZONTAL, -1, &width.least,
                             &width.wished, nullptr, nullptr);
  return width;
}

int spacingOf(GtkWidget* line) {
  return static_cast<int>(gtk_box_layout_get_spacing(GTK_BOX_LAYOUT(usualLayout(line))));
}

/// Where each part stands on lines of that width. None gets more than it wishes for, but for one that grows.
std::vector<std::pair<GtkWidget*, GtkAllocation>> wrapped(GtkWidget* line, int room) {
  std::vector<std::pair<GtkWidget*, GtkAllocation>> places;
  const int spacing = spacingOf(line);
  GtkAllocation place{};
  std::size_t first = 0;
  const auto endLine = [&] {
    int height = 0;
    int left = room - (place.x - spacing);
    int shift = 0;
    for (std::size_t i = first; i < places.size(); ++i) {
      auto& [part, at] = places[i];
      at.x += shift;
      if (gtk_widget_compute_expand(part, GTK_ORIENTATION_HORIZONTAL)) {
        at.width += left;
        shift += std::exchange(left, 0);
      }
      height = std::max(height, heightOf(part, at.width));
    }
    for (std::size_t i = first; i < places.size(); ++i) places[i].second.height = height;
    first = places.size();
    place = {0, place.y + height + spacing, 0, 0};
  };
  for (auto* part = gtk_widget_get_first_child(line); part; part = gtk_widget_get_next_sibling(part)) {
    if (!gtk_widget_should_layout(part)) continue;
    place.width = std::min(widthOf(part).wished, room);
    if (place.x > 0 && place.x + place.width > room) {
      const int width = place.width;
      endLine();
      place.width = width;
    }
    places.emplace_back(part, place);
    place.x += place.width + spacing;
  }
  endLine();
  return places;
}

GtkSizeRequestMode growsWithWidth(GtkWidget*) { return GTK_SIZE_REQUEST_HEIGHT_FOR_WIDTH; }

void measure(GtkWidget* line, GtkOrientation orientation, int across, int* least, int* wished, int*, int*) {
  const auto usual = usualWidth(line);
  if (orientation == GTK_ORIENTATION_HORIZONTAL) {
    *wished = usual.wished;
    *least = 0;
    for (auto* part = gtk_widget_get_first_child(line); part; part = gtk_widget_get_next_sibling(part)) {
      if (gtk_widget_should_layout(part)) *least = std::max(*least, widthOf(part).least);
    }
  } else if (across < 0 || across >= usual.least) {
    gtk_layout_manager_measure(usualLayout(line), line, orientation, across, least, wished, nullptr, nullptr);
  } else {
    const auto last = wrapped(line, across).back().second;
    *least = *wished = last.y + last.height;
  }
}

void allocate(GtkWidget* line, int width, int height, int baseline) {
  if (width >= usualWidth(line).least) {
    return gtk_layout_manager_allocate(usualLayout(line), line, width, height, baseline);
  }
  for (const auto& [part, place] : wrapped(line, width)) gtk_widget_size_allocate(part, &place, -1);
}

}  // namespace

GtkWidget* wrappingLine() {
  GtkWidget* line = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
  g_object_set_data_full(G_OBJECT(line), kUsualLayout, gtk_box_layout_new(GTK_ORIENTATION_HORIZONTAL),
                         g_object_unref);
  gtk_widget_set_layout_manager(line, gtk_custom_layout_new(growsWithWidth, measure, allocate));
  return line;
}

void setSpacing(GtkWidget* line, int spacing) {
  auto* layout = GTK_BOX_LAYOUT(usualLayout(line));
  if (static_cast<int>(gtk_box_layout_get_spacing(layout)) == spacing) return;
  gtk_box_layout_set_spacing(layout, static_cast<guint>(spacing));
  gtk_widget_queue_resize(line);
}

}  // namespace velmor
