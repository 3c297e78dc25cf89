#pragma once

#include <gtk/gtk.h>

#include <string>

#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// Something to be sure of before it is done.
struct Question {
  std::string title;
  std::string text;
  /// Without a text there is only the consent button.
  std::string refusal = "Cancel";
  std::string consent;
  /// Whether the consent leads to what can't be undone. Otherwise it is what the Return key means.
  bool isGrave = true;
};

/// Asks over a window. Whatever ends the question without its consent
/// button, the end of the window included, means no.
Task<bool> ask(Ref<GtkWindow> over, Question question);

}  // namespace velmor
