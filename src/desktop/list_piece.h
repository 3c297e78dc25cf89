#pragma once

#include <gtk/gtk.h>

#include <map>
#include <memory>

#include "desktop/row_piece.h"

namespace velmor {

/// Only what can be seen, and a little more, has widgets: those of a thousand rows would take seconds.
class ListPiece : public RowPiece {
 public:
  explicit ListPiece(const Used& used);

 private:
  void update() override;
  void fill(GtkListItem* place);
  /// Tells the list which rows are new or gone, so that the others stay as they are.
  void updateIds();

  const Ref<GtkStringList> ids_;
  std::map<GtkListItem*, std::unique_ptr<RowPiece>> pieces_;
  std::unique_ptr<Connection> filling_, leaving_;
};

}  // namespace velmor
