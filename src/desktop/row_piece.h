#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "desktop/row.h"
#include "platform/gobject.h"

namespace velmor {

/// The widget of one row.
class RowPiece {
 public:
  /// Told that a person has used a row, before the row does what it is for.
  using Used = std::function<void()>;

  static std::unique_ptr<RowPiece> of(const Row& row, const Used& used);
  virtual ~RowPiece() = default;
  RowPiece(const RowPiece&) = delete;

  GtkWidget* widget() const { return widget_.get(); }
  /// Whether this is the widget to go on with for the row.
  bool fits(const Row& row) const;
  void show(const Row& row);

 protected:
  RowPiece(GtkWidget* widget, Used used) : widget_(Ref<GtkWidget>::keep(widget)), used_(std::move(used)) {}

  /// Shows what the new `row()` says.
  virtual void update() = 0;
  const Row& row() const { return row_; }
  const Used& used() const { return used_; }

  /// Connects something that a person does. What `update` does to the widget doesn't count.
  template <class... Arguments>
  void onUse(gpointer object, const char* signal, std::function<void()> handler) {
    signals_.on<void(Arguments...)>(object, signal, [this, handler = std::move(handler)](Arguments...) {
      if (!showing_) handler();
    });
  }
  /// Lets the row do what it is for, which may end this object.
  template <class Action, class... Values>
  void act(const Action& action, const Values&... values) {
    const Action chosen = action;
    used_();
    if (chosen) chosen(values...);
  }
  bool showing() const { return showing_; }

 private:
  static std::unique_ptr<RowPiece> make(Row::Kind kind, const Used& used);

  Ref<GtkWidget> widget_;
  Used used_;
  Row row_;
  bool showing_ = false;
  Connections signals_;
};

/// The widgets of a list of rows in a box.
class RowPieces {
 public:
  RowPieces(GtkBox* box, RowPiece::Used used) : box_(box), used_(std::move(used)) {}
  void show(const std::vector<Row>& rows);

 private:
  GtkBox* box_;
  RowPiece::Used used_;
  std::vector<std::unique_ptr<RowPiece>> pieces_;
};

}  // namespace velmor
