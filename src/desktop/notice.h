#pragma once

#include <gtk/gtk.h>

#include <string>

namespace velmor {

/// Tells a person what went wrong, over a window and until they have read it or the window closes.
void showNotice(GtkWindow* over, const std::string& title, const std::string& text);

}  // namespace velmor
