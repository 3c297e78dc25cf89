#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>

namespace velmor {

/// Tells a person what went wrong, over a window and until they have read it or the window closes.
void showNotice(GtkWindow* over, const std::string& title, const std::string& text);

/// Does what a person asked for in the window, or tells them there why it can't be done. Throws nothing, so
/// it can be called from within a signal.
void doOrTell(GtkWindow* over, const std::function<void()>& step);

}  // namespace velmor
