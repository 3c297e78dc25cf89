#pragma once

#include <gtk/gtk.h>

#include <string>

#include "platform/gobject.h"

namespace velmor {

/// While it lives, the desktop asks before it logs the person out, and tells them the reason. Some desktops
/// can't.
class LogoutHold {
 public:
  LogoutHold(GtkWindow* window, const std::string& reason);
  ~LogoutHold();
  LogoutHold(const LogoutHold&) = delete;

 private:
  Ref<GtkApplication> application_;
  guint cookie_ = 0;
};

}  // namespace velmor
