#pragma once

#include <gtk/gtk.h>

#include <memory>

#include "core/spawn.h"
#include "platform/gobject.h"

namespace velmor {

/// The menu of the main window. An open menu has the focus, and GTK leaves it there; here it goes back to
/// where the person was, so that typing goes on and "Paste" pastes there.
class MenuBar {
 public:
  explicit MenuBar(GtkWindow* window);
  ~MenuBar();
  MenuBar(const MenuBar&) = delete;

  GtkWidget* widget() const { return bar_.get(); }

 private:
  void addEditing();
  void focusMoved();
  bool isOpen() const;
  Ref<GtkWidget> place() const;
  void giveFocusBack() const;

  GtkWindow* window_;
  Ref<GtkWidget> bar_;
  /// What had the focus last, outside the menu. It may be gone.
  GWeakRef place_;
  std::vector<Ref<GSimpleAction>> editing_;
  std::unique_ptr<Connection> focus_;
  Held<> returning_, edits_;
};

}  // namespace velmor
