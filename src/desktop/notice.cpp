#include "desktop/notice.h"

#include <adwaita.h>

#include "core/desktop_failure.h"
#include "core/offline_error.h"

namespace velmor {

void showNotice(GtkWindow* over, const std::string& title, const std::string& text) {
  auto* dialog = ADW_MESSAGE_DIALOG(adw_message_dialog_new(over, title.c_str(), text.c_str()));
  adw_message_dialog_add_response(dialog, "close", "Close");
  gtk_window_set_application(GTK_WINDOW(dialog), gtk_window_get_application(over));
  gtk_window_set_destroy_with_parent(GTK_WINDOW(dialog), TRUE);
  gtk_window_present(GTK_WINDOW(dialog));
}

void doOrTell(GtkWindow* over, const std::function<void()>& step) {
  try {
    step();
  } catch (const OfflineError&) {
    return;  // The window closes with its account.
  } catch (...) {
    traceFailure("step of a person", std::current_exception());
    showNotice(over, userText(std::current_exception(), DesktopFailure::unsupported().text()), "");
  }
}

}  // namespace velmor
