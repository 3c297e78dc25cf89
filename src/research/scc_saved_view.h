#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>

#include "desktop/row_view.h"
#include "platform/gobject.h"
#include "research/scc_saved_model.h"

namespace velmor {

/// The window in which a person reads and removes saved research. It closes with this object.
class SCCSavedView {
 public:
  /// `close` is told when the person wants it gone; it stays until this object goes away.
  SCCSavedView(std::shared_ptr<SCCSavedModel> model, std::function<void()> close);
  ~SCCSavedView();
  SCCSavedView(const SCCSavedView&) = delete;

  GtkWindow* window() const { return GTK_WINDOW(window_.get()); }

 private:
  const std::shared_ptr<SCCSavedModel> model_;
  RowView list_, detail_;
  Ref<GtkWidget> window_;
  std::unique_ptr<Connection> closing_;
};

}  // namespace velmor
