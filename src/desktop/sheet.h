#pragma once

#include <adwaita.h>

#include <functional>
#include <string>

#include "platform/gobject.h"

namespace velmor {

/// Whether any window stands over this one and keeps a person from using it.
bool hasSheet(GtkWindow* window);

/// Makes sheets over this window leave the other windows alone. Those of windows without this call share
/// one fate.
void keepSheetsApart(GtkWindow* window);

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
    /// In place of the usual one with the "Cancel" button.
    Ref<GtkWidget> header;
  };

  /// `onCancel` is told when the person or the system wants the sheet gone. The sheet stays open for as long
  /// as its owner keeps it.
  Sheet(const Setup& setup, const std::function<void()>& onCancel);
  ~Sheet();
  Sheet(const Sheet&) = delete;

  GtkWindow* window() const { return GTK_WINDOW(window_.get()); }
  /// A second line under the title of the usual header.
  void setSubtitle(const std::string& text);

 private:
  GtkWidget* usualHeader(const std::string& title, const std::function<void()>& onCancel);

  Ref<AdwWindow> window_;
  AdwWindowTitle* title_ = nullptr;
  Connections signals_;
};

}  // namespace velmor
