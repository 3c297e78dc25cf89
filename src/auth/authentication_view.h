#pragma once

#include <gtk/gtk.h>

#include <memory>
#include <string>
#include <string_view>

#include "auth/authentication_flow.h"
#include "auth/authentication_screen.h"
#include "desktop/row_view.h"
#include "platform/gobject.h"

namespace velmor {

/// Draws the current step of a flow and gives it what the person does.
class NativeAuthenticationView {
 public:
  explicit NativeAuthenticationView(std::shared_ptr<NativeAuthenticationFlow> flow);
  ~NativeAuthenticationView();
  NativeAuthenticationView(const NativeAuthenticationView&) = delete;

  GtkWidget* widget() const { return root_.get(); }
  /// Says above the first step why the person finds it; nothing for an empty text.
  void explain(const std::string& reason);

 private:
  Row rows();
  Row card();
  Row step(const AuthenticationScreen& screen);
  Row providerButton(const char* id, const char* icon, const char* text, NativeSignInProvider provider);
  Row field(const AuthenticationScreen::Field& field);
  void focusNext();

  std::shared_ptr<NativeAuthenticationFlow> flow_;
  std::string reason_;
  RowView rows_{[this] { return rows(); }};
  Ref<GtkWidget> root_;
  std::unique_ptr<Connection> onMap_;
  Held<> beginning_;
};

/// The sign-in screens, ready to be the content of a window. The attempt ends with this object.
class DesktopAuthenticationView {
 public:
  /// Begins at the step that `mode` names. `completed` may destroy this object.
  DesktopAuthenticationView(SignInServices& services, std::string_view mode,
                            NativeAuthenticationFlow::Completed completed);
  ~DesktopAuthenticationView();
  DesktopAuthenticationView(const DesktopAuthenticationView&) = delete;

  GtkWidget* widget() const { return view_.widget(); }
  void explain(const std::string& reason) { view_.explain(reason); }
  /// Whether the person is, or was to the end, at the step for a new password of their own choice.
  bool changesPassword() const;

 private:
  std::shared_ptr<NativeAuthenticationFlow> flow_;
  NativeAuthenticationView view_;
};

}  // namespace velmor
