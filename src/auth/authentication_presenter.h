#pragma once

#include <gtk/gtk.h>

#include <memory>
#include <string>

#include "auth/session.h"
#include "auth/sign_in_services.h"
#include "core/task.h"

namespace velmor {

/// Shows the sign-in screens as a sheet over a window that already shows something else, one at a time.
class NativeAuthenticationPresenter {
 public:
  explicit NativeAuthenticationPresenter(SignInServices& services) : services_(services) {}

  /// Gives the session with which the person came through, and fails with `DesktopFailure::cancelled` when
  /// the sheet ends without one. `mode` names the first step. Throws `NativeAuthFailure::busy` while
  /// another sheet is open, or without a window.
  Task<NativeSessionSnapshot> present(Ref<GtkWindow> over, std::string mode);
  /// Closes the sheet, if one is open.
  void cancel();

 private:
  struct Presentation;

  SignInServices& services_;
  std::weak_ptr<Presentation> current_;
};

}  // namespace velmor
