#include "desktop/scrolling.h"

#include <algorithm>

namespace velmor {

GtkWidget* scrolling(GtkWidget* content) {
  GtkWidget* made = gtk_scrolled_window_new();
  // A policy of "never" would let the longest text decide how wide the window is.
  gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(made), GTK_POLICY_EXTERNAL, GTK_POLICY_AUTOMATIC);
  gtk_scrolled_window_set_child(GTK_SCROLLED_WINDOW(made), content);
  return made;
}

void bringIntoView(GtkWidget* widget) {
  constexpr int kAround = 16;
  const auto scroll = [](GtkWidget* target, GdkFrameClock*, gpointer) -> gboolean {
    if (gtk_widget_get_height(target) == 0) return G_SOURCE_CONTINUE;
    GtkWidget* viewport = gtk_widget_get_ancestor(target, GTK_TYPE_VIEWPORT);
    graphene_rect_t place;
    if (!viewport || !gtk_widget_compute_bounds(target, gtk_widget_get_first_child(viewport), &place)) {
      return G_SOURCE_REMOVE;
    }
    GtkAdjustment* scrolled = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(viewport));
    const double below = place.origin.y + place.size.height + kAround;
    const double least = below - gtk_adjustment_get_page_size(scrolled);
    // Unlike `gtk_adjustment_clamp_page` this also ends the slow way to the entry that got the focus.
    gtk_adjustment_set_value(scrolled, std::min(std::max(gtk_adjustment_get_value(scrolled), least),
                                                place.origin.y - double{kAround}));
    return G_SOURCE_REMOVE;
  };
  gtk_widget_add_tick_callback(widget, scroll, nullptr, nullptr);
}

}  // namespace velmor
