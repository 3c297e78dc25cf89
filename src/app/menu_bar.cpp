#include "app/menu_bar.h"

#include <webkit/webkit.h>

#include <array>
#include <utility>

#include "app/after_menu.h"
#include "app/main_menu.h"
#include "desktop/focus.h"
#include "desktop/style_sheet.h"

namespace velmor {
namespace {

/// What the items of "Edit" are called in a page, and in an entry.
struct Editing {
  const char* name;
  const char* ofEntry;
};
constexpr std::array<Editing, 6> kEditing = {{{WEBKIT_EDITING_COMMAND_UNDO, "text.undo"},
                                              {WEBKIT_EDITING_COMMAND_REDO, "text.redo"},
                                              {WEBKIT_EDITING_COMMAND_CUT, "clipboard.cut"},
                                              {WEBKIT_EDITING_COMMAND_COPY, "clipboard.copy"},
                                              {WEBKIT_EDITING_COMMAND_PASTE, "clipboard.paste"},
                                              {WEBKIT_EDITING_COMMAND_SELECT_ALL, "selection.select-all"}}};

bool takesEditing(GtkWidget* widget) { return WEBKIT_IS_WEB_VIEW(widget) || GTK_IS_TEXT(widget); }

template <class Visit>
void eachMenu(GtkWidget* bar, const Visit& visit) {
  for (auto* item = gtk_widget_get_first_child(bar); item; item = gtk_widget_get_next_sibling(item)) {
    for (auto* part = gtk_widget_get_first_child(item); part; part = gtk_widget_get_next_sibling(part)) {
      if (GTK_IS_POPOVER(part)) visit(part);
    }
  }
}

/// Up, Down and Tab would otherwise end at what scrolls the menu, and lead on to what is behind it.
void keepFocusInside(GtkWidget* menu) {
  connect<void(GtkWidget*, GtkDirectionType)>(menu, "move-focus", [](GtkWidget* open, GtkDirectionType to) {
    if (to == GTK_DIR_LEFT || to == GTK_DIR_RIGHT) return;
    g_signal_stop_emission_by_name(open, "move-focus");
    gtk_widget_child_focus(open, to);
    GtkWidget* scroller = gtk_popover_get_child(GTK_POPOVER(open));
    GtkWidget* items = gtk_scrolled_window_get_child(GTK_SCROLLED_WINDOW(scroller));
    if (gtk_widget_is_focus(scroller)) gtk_widget_child_focus(items, to);
  });
}

}  // namespace

MenuBar::MenuBar(GtkWindow* window)
    : window_(window), bar_(Ref<GtkWidget>::keep(gtk_popover_menu_bar_new_from_model(mainMenu().get()))) {
  useStyleSheet();
  g_weak_ref_init(&place_, nullptr);
  addEditing();
  eachMenu(bar_.get(), keepFocusInside);
  focus_ = connectWhile<void(GObject*, GParamSpec*)>(window, "notify::focus-widget",
                                                     [this](auto*, auto*) { focusMoved(); });
}

MenuBar::~MenuBar() {
  gtk_widget_insert_action_group(bar_.get(), "edit", nullptr);
  g_weak_ref_clear(&place_);
}

void MenuBar::addEditing() {
  const auto group = Ref<GSimpleActionGroup>::adopt(g_simple_action_group_new());
  for (const auto& each : kEditing) {
    auto action = Ref<GSimpleAction>::adopt(g_simple_action_new(each.name, nullptr));
    connect<void(GSimpleAction*, GVariant*)>(action.get(), "activate", [this, each](auto*, auto*) {
      edits_ = afterMenu([this, each] {
        giveFocusBack();
        const auto widget = place();
        if (widget && WEBKIT_IS_WEB_VIEW(widget.get())) {
          webkit_web_view_execute_editing_command(WEBKIT_WEB_VIEW(widget.get()), each.name);
        } else if (widget) {
          gtk_widget_activate_action(widget.get(), each.ofEntry, nullptr);
        }
      });
    });
    g_simple_action_set_enabled(action.get(), FALSE);
    g_action_map_add_action(G_ACTION_MAP(group.get()), G_ACTION(action.get()));
    editing_.push_back(std::move(action));
  }
  gtk_widget_insert_action_group(bar_.get(), "edit", G_ACTION_GROUP(group.get()));
}

Ref<GtkWidget> MenuBar::place() const {
  auto widget =
      Ref<GtkWidget>::adopt(static_cast<GtkWidget*>(g_weak_ref_get(const_cast<GWeakRef*>(&place_))));
  return widget && gtk_widget_get_root(widget.get()) == GTK_ROOT(window_) ? widget : Ref<GtkWidget>();
}

bool MenuBar::isOpen() const {
  bool isAny = false;
  eachMenu(bar_.get(), [&](GtkWidget* menu) { isAny = isAny || gtk_widget_get_visible(menu); });
  return isAny;
}

void MenuBar::focusMoved() {
  GtkWidget* focus = gtk_window_get_focus(window_);
  if (!focus) return;
  if (gtk_widget_is_ancestor(focus, bar_.get())) {
    if (isOpen()) return;
    // Later: a menu that leads on to the next one is closed for a moment.
    returning_ = spawn([this]() -> Task<> {
      if (!isOpen()) giveFocusBack();
      co_return;
    });
  } else if (gtk_widget_get_native(focus) == GTK_NATIVE(window_)) {
    // Not in the menu of a page, which is soon gone.
    g_weak_ref_set(&place_, focus);
    for (const auto& action : editing_)
      g_simple_action_set_enabled(action.get(), takesEditing(focus) ? TRUE : FALSE);
  }
}

void MenuBar::giveFocusBack() const {
  if (const auto widget = place()) giveFocus(widget.get());
}

}  // namespace velmor
