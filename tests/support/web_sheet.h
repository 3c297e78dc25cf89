/*
 * Acts on the sheet that has opened over a window: closes it, activates its Escape shortcut or
 * runs a script in its web page. Each action first runs the main loop until the sheet is there,
 * and finds it among all toplevel windows by its transient parent instead of keeping a pointer
 * that could outlive it. `ParentWindow` supplies such a window and destroys it at the end.
 */
#pragma once

#include <adwaita.h>
#include <webkit/webkit.h>

#include <string>
#include <utility>

#include "platform/gobject.h"
#include "support/loop.h"
#include "support/widgets.h"

namespace velmor::test {

/// The sheet over a window of the program.
class SheetOver {
 public:
  explicit SheetOver(Ref<GtkWindow> window) : window_(std::move(window)) {}

  Ref<GtkWindow> window() const { return window_; }

  /// None while no sheet is open.
  GtkWindow* sheet() const {
    // Only the list is freed here; the windows in it belong to GTK.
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
  /// What the sheet does with the key when nothing in it wants it.
  void pressEscape() const {
    runUntil([&] { return sheet() != nullptr; });
    const auto controllers = Ref<GListModel>::adopt(gtk_widget_observe_controllers(GTK_WIDGET(sheet())));
    eachIn<GtkEventController>(controllers.get(), [&](GtkEventController* controller) {
      if (!GTK_IS_SHORTCUT_CONTROLLER(controller)) return;
      // A shortcut controller is itself a list model of its shortcuts.
      eachIn<GtkShortcut>(G_LIST_MODEL(controller), [&](GtkShortcut* shortcut) {
        const GText key(gtk_shortcut_trigger_to_string(gtk_shortcut_get_trigger(shortcut)));
        // Only the bare key fits; with a modifier the text would be longer, such as
        // `<Control>Escape`.
        if (g_str_equal(key.get(), "Escape")) {
          gtk_shortcut_action_activate(gtk_shortcut_get_action(shortcut), GtkShortcutActionFlags(0),
                                       GTK_WIDGET(sheet()), nullptr);
        }
      });
    });
  }
  /// Runs a script in the sheet's web page once that page shows the title.
  void runInPage(const std::string& title, const std::string& script) const {
    WebKitWebView* page = nullptr;
    runUntil([&] {
      const auto isPage = [](GtkWidget* widget) { return WEBKIT_IS_WEB_VIEW(widget); };
      page = sheet() ? WEBKIT_WEB_VIEW(findWidget(GTK_WIDGET(sheet()), isPage)) : nullptr;
      // A page may have no title yet, and `g_strcmp0` accepts null.
      return page && g_strcmp0(webkit_web_view_get_title(page), title.c_str()) == 0 &&
             !webkit_web_view_is_loading(page);
    });
    // Returns before the script has run, so a caller has to wait for its effect.
    webkit_web_view_evaluate_javascript(page, script.c_str(), -1, nullptr, nullptr, nullptr, nullptr,
                                        nullptr);
  }

 private:
  template <class Item, class Look>
  static void eachIn(GListModel* list, const Look& look) {
    for (guint at = 0; at < g_list_model_get_n_items(list); ++at) {
      // `g_list_model_get_item` hands over a reference, which is released after each look.
      const auto item = Ref<Item>::adopt(static_cast<Item*>(g_list_model_get_item(list, at)));
      look(item.get());
    }
  }

  Ref<GtkWindow> window_;
};

/// A window of the program.
class ParentWindow : public SheetOver {
 public:
  // The comma has libadwaita initialised before the window is made, since the base is built before
  // the constructor's body runs.
  ParentWindow() : SheetOver(Ref<GtkWindow>::keep((adw_init(), GTK_WINDOW(adw_window_new())))) {
    gtk_window_present(window().get());
  }
  ~ParentWindow() { close(); }
  ParentWindow(const ParentWindow&) = delete;

  void close() { gtk_window_destroy(window().get()); }
};

}  // namespace velmor::test
