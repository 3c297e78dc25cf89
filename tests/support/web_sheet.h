#pragma once

#include <adwaita.h>
#include <webkit/webkit.h>

#include <string>

#include "platform/gobject.h"
#include "support/loop.h"

namespace velmor::test {

/// A window of the program with whatever sheet it has opened over it.
class ParentWindow {
 public:
  ParentWindow() {
    adw_init();
    window_ = Ref<GtkWindow>::keep(GTK_WINDOW(adw_window_new()));
    gtk_window_present(window_.get());
  }
  ~ParentWindow() { close(); }
  ParentWindow(const ParentWindow&) = delete;

  Ref<GtkWindow> window() const { return window_; }
  void close() { gtk_window_destroy(window_.get()); }

  /// None while no sheet is open.
  GtkWindow* sheet() const {
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (GList* item = windows.get(); item; item = item->next) {
      auto* window = GTK_WINDOW(item->data);
      if (gtk_window_get_transient_for(window) == window_.get()) return window;
    }
    return nullptr;
  }
  void closeSheet() const {
    runUntil([&] { return sheet() != nullptr; });
    gtk_window_close(sheet());
  }
  /// Runs a script in the sheet's web page once that page shows the title.
  void runInPage(const std::string& title, const std::string& script) const {
    WebKitWebView* page = nullptr;
    runUntil([&] {
      page = sheet() ? findPage(gtk_window_get_child(sheet())) : nullptr;
      return page && g_strcmp0(webkit_web_view_get_title(page), title.c_str()) == 0 &&
             !webkit_web_view_is_loading(page);
    });
    webkit_web_view_evaluate_javascript(page, script.c_str(), -1, nullptr, nullptr, nullptr, nullptr,
                                        nullptr);
  }

 private:
  static WebKitWebView* findPage(GtkWidget* widget) {
    if (WEBKIT_IS_WEB_VIEW(widget)) return WEBKIT_WEB_VIEW(widget);
    for (auto* child = gtk_widget_get_first_child(widget); child;
         child = gtk_widget_get_next_sibling(child)) {
      if (auto* found = findPage(child)) return found;
    }
    return nullptr;
  }

  Ref<GtkWindow> window_;
};

}  // namespace velmor::test
