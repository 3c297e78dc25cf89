#pragma once

#include <adwaita.h>

#include "core/spawn.h"
#include "platform/gobject.h"

namespace velmor {

/// The program's one main window. Closing it hides it; it fills the screen each time it appears.
class MainWindow {
 public:
  MainWindow(GtkApplication* application, GtkWidget* content);
  ~MainWindow();
  MainWindow(const MainWindow&) = delete;

  /// At the start of the title bar.
  void addMenu(GtkWidget* menu) const { adw_header_bar_pack_start(header_, menu); }

  GtkWindow* window() const { return GTK_WINDOW(window_.get()); }
  /// Shows the window in front of the others, also when it was closed or minimised.
  void present();

 private:
  void fit(GdkToplevel* surface, GdkToplevelSize* size) const;
  void fillScreen();

  AdwHeaderBar* header_ = ADW_HEADER_BAR(adw_header_bar_new());
  Ref<GtkWidget> window_;
  Held<> telling_;
};

}  // namespace velmor
