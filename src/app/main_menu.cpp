#include "app/main_menu.h"

#include <initializer_list>

namespace velmor {
namespace {

struct Item {
  const char* title;
  const char* action;
  /// Shown beside the item, for a key that belongs to whatever has the focus. The others' keys are known.
  const char* key = nullptr;
  /// The state of its action in which the item is not there at all.
  const char* hiddenWhen = nullptr;
};
/// The items between two lines.
using Part = std::initializer_list<Item>;

void add(GMenu* bar, const char* title, std::initializer_list<Part> parts) {
  const auto menu = Ref<GMenu>::adopt(g_menu_new());
  for (const Part& part : parts) {
    const auto section = Ref<GMenu>::adopt(g_menu_new());
    for (const Item& each : part) {
      const auto item = Ref<GMenuItem>::adopt(g_menu_item_new(each.title, each.action));
      if (each.key) g_menu_item_set_attribute(item.get(), "accel", "s", each.key);
      if (each.hiddenWhen) g_menu_item_set_attribute(item.get(), "hidden-when", "s", each.hiddenWhen);
      g_menu_append_item(section.get(), item.get());
    }
    g_menu_append_section(menu.get(), nullptr, G_MENU_MODEL(section.get()));
  }
  g_menu_append_submenu(bar, title, G_MENU_MODEL(menu.get()));
}

}  // namespace

Ref<GMenuModel> mainMenu() {
  const auto bar = Ref<GMenu>::adopt(g_menu_new());
  add(bar.get(), "Velmor.Law",
      {{{"About Velmor.Law", "app.about"}},
       {{"Settings…", "app.settings"},
        {"Account…", "app.account"},
        {"Usage & billing…", "app.billing"},
        {"Check for Updates…", "app.updates", nullptr, "action-missing"}},
       {{"Quit Velmor.Law", "app.quit"}}});
  add(bar.get(), "File", {{{"Close Window", "window.close"}}});
  add(bar.get(), "Edit",
      {{{"Undo", "edit.Undo", "<Control>z"}, {"Redo", "edit.Redo", "<Control><Shift>z"}},
       {{"Cut", "edit.Cut", "<Control>x"},
        {"Copy", "edit.Copy", "<Control>c"},
        {"Paste", "edit.Paste", "<Control>v"},
        {"Select All", "edit.SelectAll", "<Control>a"}}});
  add(bar.get(), "View",
      {{{"Saved Offline", "app.downloads"}},
       {{"Enter Full Screen", "app.fullScreen", nullptr, "action-disabled"},
        {"Exit Full Screen", "app.exitFullScreen", nullptr, "action-disabled"}}});
  add(bar.get(), "Go", {{{"Back", "app.goBack"}, {"Forward", "app.goForward"}}});
  add(bar.get(), "Computer Use",
      {{{"Tasks and Activity…", "app.computerUseTasks"}, {"Connections…", "app.connection"}},
       {{"Saved Offline", "app.downloads"}}});
  add(bar.get(), "Window",
      {{{"Minimize", "window.minimize"}, {"Zoom", "window.toggle-maximized"}},
       {{"Main Workspace", "app.mainWindow"}}});
  add(bar.get(), "Help",
      {{{"Velmor.Law Help", "app.helpPage"},
        {"Privacy Policy", "app.privacy"},
        {"Terms of Service", "app.terms"}}});
  return Ref<GMenuModel>::keep(G_MENU_MODEL(bar.get()));
}

}  // namespace velmor
