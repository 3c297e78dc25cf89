#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/spawn.h"
#include "desktop/row.h"
#include "platform/gobject.h"

namespace velmor {

class RowPieces;

/// Draws a screen made of rows and keeps up with it. Widgets stay as long as their rows do, so a person can
/// go on typing or choosing while things change around them.
class RowView {
 public:
  /// `screen` gives the outermost row. Whatever a row does when it is used may end this object.
  explicit RowView(std::function<Row()> screen);
  ~RowView();
  RowView(const RowView&) = delete;

  GtkWidget* widget() const { return root_.get(); }
  /// The widget of the row with that id; none while there is no such row.
  GtkWidget* find(const std::string& id) const;

  /// To be called when something has changed that the screen shows. Drawing follows soon, once for many
  /// calls. What a person does with a row needs no call.
  void redraw();
  /// The same, and the person goes on in the row with that id.
  void redrawAndLeadTo(const std::string& id);
  /// At once, for whoever goes on with a widget of it.
  void draw();

 private:
  void restoreFocus();

  std::function<Row()> screen_;
  Ref<GtkWidget> root_;
  std::unique_ptr<RowPieces> pieces_;
  bool waits_ = false;
  Running<> drawing_;
  std::string next_;
  /// Where the person was when a row was disabled or went away, from the inside out.
  std::vector<Ref<GtkWidget>> place_;
};

}  // namespace velmor
