/*
 * Inhibits logout through the window's application on construction and takes that back on
 * destruction; a cookie of zero means there is nothing to take back.
 */
#include "desktop/logout_hold.h"

namespace velmor {

LogoutHold::LogoutHold(GtkWindow* window, const std::string& reason)
    : application_(Ref<GtkApplication>::keep(gtk_window_get_application(window))) {
  if (!application_) return;
  cookie_ =
      gtk_application_inhibit(application_.get(), window, GTK_APPLICATION_INHIBIT_LOGOUT, reason.c_str());
}

LogoutHold::~LogoutHold() {
  if (cookie_ != 0) gtk_application_uninhibit(application_.get(), cookie_);
}

}  // namespace velmor
