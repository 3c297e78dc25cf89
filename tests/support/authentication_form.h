#pragma once

#include <adwaita.h>

#include <string>

#include "support/loop.h"
#include "support/widgets.h"

namespace velmor::test {

/// What a person does with the sign-in screens shown somewhere in a window.
class AuthenticationForm {
 public:
  explicit AuthenticationForm(GtkWidget* screens) : screens_(screens) {}

  void type(const std::string& entry, const std::string& text) const {
    gtk_editable_set_text(GTK_EDITABLE(find(entry)), text.c_str());
  }
  void click(const std::string& button) const {
    g_signal_emit_by_name(find(button), "clicked");
    runReady();
  }
  void pressReturnIn(const std::string& entry) const {
    gtk_widget_grab_focus(find(entry));
    g_signal_emit_by_name(find(entry), "activate");
    runReady();
  }

  std::string title() const { return textIn(find("title")); }
  /// Empty while there is none.
  std::string message() const {
    auto* message = findWidget(screens_, isNamed("native-auth-message"));
    return message ? textIn(message) : "";
  }
  GtkWidget* find(const std::string& name) const { return named(screens_, "native-auth-" + name); }

 private:
  static std::string textIn(GtkWidget* widget) {
    return gtk_label_get_text(GTK_LABEL(findWidget(widget, [](auto* each) { return GTK_IS_LABEL(each); })));
  }

  GtkWidget* screens_;
};

}  // namespace velmor::test
