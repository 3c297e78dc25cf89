#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>

namespace velmor {

/// What the main window shows when there is nothing else to show: the reason, and a button "Retry".
GtkWidget* errorView(const std::string& message, std::function<void()> retry);

}  // namespace velmor
