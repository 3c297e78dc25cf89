#pragma once

#include <gtk/gtk.h>

#include <memory>
#include <string_view>

#include "auth/authentication_flow.h"

namespace velmor {

/// The sign-in screens, ready to be the content of a window. The attempt ends with this object.
class DesktopAuthenticationView {
 public:
  /// Begins at the step that `mode` names. `completed` may destroy this object.
  DesktopAuthenticationView(SignInServices& services, std::string_view mode,
                            NativeAuthenticationFlow::Completed completed);
  ~DesktopAuthenticationView();
  DesktopAuthenticationView(const DesktopAuthenticationView&) = delete;

  GtkWidget* widget() const;

 private:
  std::shared_ptr<NativeAuthenticationFlow> flow_;
  std::unique_ptr<class NativeAuthenticationView> view_;
};

}  // namespace velmor
