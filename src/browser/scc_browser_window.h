#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>

#include "desktop/row_view.h"
#include "platform/gobject.h"

namespace velmor {

/// The research browser's window: rows of texts and controls, and a page below them. Closing it hides it.
class SCCBrowserWindow {
 public:
  explicit SCCBrowserWindow(std::function<Row()> controls);
  ~SCCBrowserWindow();
  SCCBrowserWindow(const SCCBrowserWindow&) = delete;

  GtkWindow* window() const { return GTK_WINDOW(window_.get()); }
  void redraw() { controls_.redraw(); }
  /// In place of the one before; without any, the room stays empty.
  void showPage(GtkWidget* page);

  void bringToFront();
  /// Makes sure that it is there without taking the person away from what they do. Where the desktop can't
  /// have it so, its pages work unseen until the person asks for them.
  void showBehind();
  void hide() { gtk_widget_set_visible(window_.get(), FALSE); }
  /// Whether the person works in it, or in what stands over it.
  bool isActive() const;

 private:
  RowView controls_;
  GtkWidget* room_;
  Ref<GtkWidget> window_;
};

}  // namespace velmor
