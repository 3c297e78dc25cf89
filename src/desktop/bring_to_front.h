#pragma once

#include <gtk/gtk.h>

namespace velmor {

/// Whether the person is using this window.
bool isInUse(GtkWindow* window);

/// Whether it is the other window, or a dialog of that one or of such a dialog.
bool isPartOf(GtkWindow* window, GtkWindow* other);

/// Whether the person is using the program.
bool hasActiveWindow();

/// Shows a window in front of the others, also when it is open behind them, closed or minimised. The desktop
/// allows it to the program that the person is using.
void bringToFront(GtkWindow* window);

/// Whether a window can be there without being shown. Some desktops on Wayland know no minimised windows:
/// they show each one, with the keyboard.
bool canMinimize(GdkDisplay* display);

}  // namespace velmor
