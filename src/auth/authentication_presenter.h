#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "auth/session.h"
#include "auth/sign_in_services.h"
#include "core/task.h"

namespace velmor {

/// Shows the sign-in screens as a sheet over a window that already shows something else, one at a time.
class NativeAuthenticationPresenter {
 public:
  /// `followSession` looks at the session again. It is called after each sheet, because an attempt to sign in
  /// ends the session there was, also when it fails.
  NativeAuthenticationPresenter(SignInServices& services, std::function<void()> followSession)
      : services_(services), followSession_(std::move(followSession)) {}

  /// Gives the session with which the person came through, and fails with `DesktopFailure::cancelled` when
  /// the sheet ends without one. `mode` names the first step; whoever has no password to change is told so,
  /// and sees no sheet. Throws `NativeAuthFailure::busy` while another sheet is open, or without a window.
  Task<NativeSessionSnapshot> present(Ref<GtkWindow> over, std::string mode);
  bool isOpen() const;
  /// Closes the sheet, if one is open.
  void cancel();

 private:
  struct Presentation;

  SignInServices& services_;
  std::function<void()> followSession_;
  std::weak_ptr<Presentation> current_;
};

}  // namespace velmor
