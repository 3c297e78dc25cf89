#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// As wide as the place it gets, and as high as it needs to be.
GtkWidget* scrolling(GtkWidget* content);

/// Scrolls to the widget as soon as it has its place.
void bringIntoView(GtkWidget* widget);

}  // namespace velmor
