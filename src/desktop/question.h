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
  std::string refusal = "Cancel";
  std::string consent;
};

/// Asks over a window whether to do what can't be undone. Whatever ends the question without its consent
/// button, the end of the window included, means no.
Task<bool> ask(Ref<GtkWindow> over, Question question);

}  // namespace velmor
