#include "desktop/undo_keys.h"

#include <webkit/webkit.h>

namespace velmor {
namespace {

void add(GtkEventController* keys, const char* key, const char* command) {
  const auto edit = [](GtkWidget* window, GVariant*, gpointer data) -> gboolean {
    GtkWidget* focus = gtk_window_get_focus(GTK_WINDOW(window));
    if (!WEBKIT_IS_WEB_VIEW(focus)) return FALSE;
    webkit_web_view_execute_editing_command(WEBKIT_WEB_VIEW(focus), static_cast<const char*>(data));
    return TRUE;
  };
  gtk_shortcut_controller_add_shortcut(
      GTK_SHORTCUT_CONTROLLER(keys),
      gtk_shortcut_new(gtk_shortcut_trigger_parse_string(key),
                       gtk_callback_action_new(edit, const_cast<char*>(command), nullptr)));
}

}  // namespace

void addUndoKeys(GtkWindow* window) {
  // On the window, not on the view: there they would come before the page.
  GtkEventController* keys = gtk_shortcut_controller_new();
  add(keys, "<Control>z", WEBKIT_EDITING_COMMAND_UNDO);
  add(keys, "<Control><Shift>z", WEBKIT_EDITING_COMMAND_REDO);
  gtk_widget_add_controller(GTK_WIDGET(window), keys);
}

}  // namespace velmor
