#pragma once

#include <gtk/gtk.h>

#include <stdexcept>
#include <string>

namespace velmor::test {

/// The widget itself or the first one below it that fits; none if there is none.
template <class Fits>
GtkWidget* findWidget(GtkWidget* widget, const Fits& fits) {
  if (fits(widget)) return widget;
  for (auto* child = gtk_widget_get_first_child(widget); child; child = gtk_widget_get_next_sibling(child)) {
    if (auto* found = findWidget(child, fits)) return found;
  }
  return nullptr;
}

inline auto isNamed(std::string name) {
  return [name = std::move(name)](GtkWidget* widget) { return name == gtk_widget_get_name(widget); };
}

/// The widget of that name below another one.
inline GtkWidget* named(GtkWidget* above, const std::string& name) {
  auto* found = findWidget(above, isNamed(name));
  if (!found) throw std::runtime_error("not shown: " + name);
  return found;
}

}  // namespace velmor::test
