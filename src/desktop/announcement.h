#pragma once

#include <gtk/gtk.h>

#include <memory>
#include <string>

#include "core/spawn.h"
#include "platform/gobject.h"

namespace velmor {

/// Has the text read out at once. Only GTK 4.14 and later can, on which a screen reader also reads web pages.
void announce(GtkWindow* window, const std::string& text);

/// Has a text read out to whoever can't see it appear.
class Announcement {
 public:
  /// Waits for the widget that shows the text to appear, and ends with it.
  explicit Announcement(GtkWidget* shown);
  ~Announcement();
  Announcement(const Announcement&) = delete;

  /// Also while the text is shown: a new one is read out as well.
  void setText(const std::string& text);

 private:
  void tellSoon();
  void tell(GtkWindow* window);
  void tellAfter(GtkWindow* window, const char* change);
  void forget();

  GtkWidget* shown_;
  std::string text_;
  std::unique_ptr<Connection> appearing_, waiting_;
  Held<> telling_;
  /// What is read with the text where GTK can't announce it.
  Ref<GtkWidget> described_;
};

}  // namespace velmor
