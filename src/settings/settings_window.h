#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>
#include <string>

#include "desktop/row_view.h"
#include "platform/gobject.h"
#include "settings/settings_section.h"

namespace velmor {

/// The Settings window: its sections beside the page of the chosen one. Closing it hides it.
class DesktopSettingsWindow {
 public:
  struct Screens {
    std::function<Row()> sections, page;
    /// The id of the row of the section that is shown.
    std::function<std::string()> chosen;
  };
  explicit DesktopSettingsWindow(Screens screens);
  ~DesktopSettingsWindow();
  DesktopSettingsWindow(const DesktopSettingsWindow&) = delete;

  Ref<GtkWindow> window() const { return Ref<GtkWindow>::keep(GTK_WINDOW(window_.get())); }
  void redraw();
  /// For a page that nobody has seen yet.
  void scrollToTop() const;
  /// The keyboard goes on at the section that is shown, wherever it was.
  void beginAnew() const;

 private:
  void begin() const;

  RowView sections_, page_;
  const std::function<std::string()> chosen_;
  GtkWidget* scroller_;
  Ref<GtkWidget> window_;
  std::unique_ptr<Connection> beginning_;
};

}  // namespace velmor
