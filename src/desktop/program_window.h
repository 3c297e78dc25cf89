#pragma once

#include <adwaita.h>

#include <initializer_list>

namespace velmor {

/// A window of its own, in which the program's keys work, with these parts below its title bar.
GtkWidget* programWindow(const char* title, std::initializer_list<GtkWidget*> parts);

/// For a window that can only be closed: without the button and the key that minimise it.
void keepFromMinimizing(GtkWidget* programWindow);

}  // namespace velmor
