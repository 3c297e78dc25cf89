#pragma once

#include <gtk/gtk.h>

#include <cstddef>
#include <string>

#include "desktop/announcement.h"
#include "desktop/row_piece.h"

namespace velmor {

/// A label would lay out the whole text at once, which takes seconds for a judgement. Even to take over a
/// text of several megabytes stops drawing, so it comes in parts, one for each frame.
class DocumentPiece : public RowPiece {
 public:
  explicit DocumentPiece(const Used& used);
  ~DocumentPiece() override { stop(); }

 private:
  void update() override;
  void stop();
  static gboolean onFrame(GtkWidget*, GdkFrameClock*, gpointer self);
  /// Whole lines. Whether there are more.
  bool addPart();

  GtkTextView* view_;
  Announcement beginning_{widget()};
  std::string shown_;
  std::size_t given_ = 0;
  guint frames_ = 0;
};

}  // namespace velmor
