#include "desktop/visible_focus.h"

#include "platform/gobject.h"

namespace velmor {
namespace {

/// Rather than with the pointer, whichever window it was in. Until a click tells otherwise, since a first
/// window may have nothing but a button to press.
bool& usesKeyboard() {
  static bool uses = true;
  return uses;
}

void show(GtkWindow* window) {
  if (usesKeyboard() && gtk_window_is_active(window)) gtk_window_set_focus_visible(window, TRUE);
}

}  // namespace

void keepFocusVisible(GtkWindow* window) {
  connect<void(GtkWindow*, GParamSpec*)>(window, "notify::focus-visible", [](auto* changed, auto*) {
    if (gtk_window_get_focus_visible(changed)) usesKeyboard() = true;
    show(changed);
  });
  connect<void(GtkWindow*, GParamSpec*)>(window, "notify::is-active",
                                         [](auto* changed, auto*) { show(changed); });
  GtkGesture* clicks = gtk_gesture_click_new();
  gtk_event_controller_set_propagation_phase(GTK_EVENT_CONTROLLER(clicks), GTK_PHASE_CAPTURE);
  connect<void(GtkGestureClick*, int, double, double)>(clicks, "pressed", [window](auto...) {
    usesKeyboard() = false;
    gtk_window_set_focus_visible(window, FALSE);
  });
  gtk_widget_add_controller(GTK_WIDGET(window), GTK_EVENT_CONTROLLER(clicks));
}

}  // namespace velmor
