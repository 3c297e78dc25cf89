#pragma once

#include <adwaita.h>

#include <functional>
#include <memory>
#include <string>

#include "platform/gobject.h"

namespace velmor {

/// A window over another one that holds a single question and a "Cancel" button. It closes with this
/// object.
class Sheet {
 public:
  struct Setup {
    Ref<GtkWindow> parent;
    std::string title;
    Ref<GtkWidget> content;
    int width = 0;
    int height = 0;
  };

  /// `onCancel` is told when the person or the system wants the sheet gone; it stays open until then.
  Sheet(const Setup& setup, const std::function<void()>& onCancel);
  ~Sheet();
  Sheet(const Sheet&) = delete;

  /// A second line under the title.
  void setSubtitle(const std::string& text);

 private:
  Ref<AdwWindow> window_;
  AdwWindowTitle* title_;
  std::unique_ptr<Connection> connections_[3];
};

}  // namespace velmor
