/*
 * Stands a modal window over its parent, with a header on top and the content filling the rest.
 * Escape, a request to close, the "Cancel" button and the parent's end all lead to `onCancel`, and
 * none of them closes the window. That is left to the destructor, so an owner answers by letting
 * go of the object. The free functions tell whether such a window is open and limit which windows
 * it blocks.
 */
#include "desktop/sheet.h"

#include <utility>

namespace velmor {
namespace {

// Goes through GTK's own action, which emits "close-request", so the key ends up in the same
// handler as any other request to close.
void closeWithEscape(GtkWidget* window) {
  GtkEventController* keys = gtk_shortcut_controller_new();
  GtkShortcutTrigger* escape = gtk_shortcut_trigger_parse_string("Escape");
  gtk_shortcut_controller_add_shortcut(GTK_SHORTCUT_CONTROLLER(keys),
                                       gtk_shortcut_new(escape, gtk_named_action_new("window.close")));
  gtk_widget_add_controller(window, keys);
}

}  // namespace

bool hasSheet(GtkWindow* window) {
  const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
  for (GList* item = windows.get(); item; item = item->next) {
    auto* other = GTK_WINDOW(item->data);
    // Looks one step down only: with B over A and C over B, it is B that counts for A, and C for
    // B.
    const bool isOver = gtk_window_get_transient_for(other) == window && gtk_window_get_modal(other);
    if (isOver && gtk_widget_get_visible(GTK_WIDGET(other))) return true;
  }
  return false;
}

// The window holds on to its group, so the reference here may end with the call.
void keepSheetsApart(GtkWindow* window) {
  const auto group = Ref<GtkWindowGroup>::adopt(gtk_window_group_new());
  gtk_window_group_add_window(group.get(), window);
}

Sheet::Sheet(const Setup& setup, const std::function<void()>& onCancel)
    : window_(Ref<AdwWindow>::keep(ADW_WINDOW(adw_window_new()))) {
  gtk_window_set_title(window(), setup.title.c_str());
  gtk_window_set_transient_for(window(), setup.parent.get());
  gtk_window_set_modal(window(), TRUE);
  gtk_window_set_default_size(window(), setup.width, setup.height);
  // Otherwise the program's keys would do nothing here.
  gtk_window_set_application(window(), gtk_window_get_application(setup.parent.get()));

  GtkWidget* column = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  if (setup.header) {
    // A given header may be any widget, so the handle is what lets a person drag the window by it.
    GtkWidget* handle = gtk_window_handle_new();
    gtk_window_handle_set_child(GTK_WINDOW_HANDLE(handle), setup.header.get());
    gtk_box_append(GTK_BOX(column), handle);
  } else {
    gtk_box_append(GTK_BOX(column), usualHeader(setup.title, onCancel));
  }
  gtk_widget_set_vexpand(setup.content.get(), TRUE);
  gtk_box_append(GTK_BOX(column), setup.content.get());
  adw_window_set_content(window_.get(), column);

  closeWithEscape(GTK_WIDGET(window_.get()));
  signals_.on<gboolean(GtkWindow*)>(window_.get(), "close-request", [onCancel](auto*) {
    onCancel();
    // TRUE keeps GTK from destroying the window while the owner still has the sheet.
    return TRUE;
  });
  // A window can't take along one that others still hold, so this one watches for its parent's end.
  signals_.on<void(GtkWidget*)>(setup.parent.get(), "unrealize", [onCancel](auto*) { onCancel(); });
  gtk_window_present(window());
}

Sheet::~Sheet() {
  // Comes first, so that nothing the window's end sets off can reach `onCancel`.
  signals_.clear();
  gtk_window_destroy(window());
}

GtkWidget* Sheet::usualHeader(const std::string& title, const std::function<void()>& onCancel) {
  title_ = ADW_WINDOW_TITLE(adw_window_title_new(title.c_str(), nullptr));
  GtkWidget* cancel = gtk_button_new_with_label("Cancel");
  signals_.on<void(GtkButton*)>(cancel, "clicked", [onCancel](auto*) { onCancel(); });
  GtkWidget* header = adw_header_bar_new();
  adw_header_bar_set_show_start_title_buttons(ADW_HEADER_BAR(header), FALSE);
  adw_header_bar_set_show_end_title_buttons(ADW_HEADER_BAR(header), FALSE);
  adw_header_bar_set_title_widget(ADW_HEADER_BAR(header), GTK_WIDGET(title_));
  adw_header_bar_pack_start(ADW_HEADER_BAR(header), cancel);
  return header;
}

// Needs the usual header: with one from `setup.header` there is no `title_`.
void Sheet::setSubtitle(const std::string& text) { adw_window_title_set_subtitle(title_, text.c_str()); }

}  // namespace velmor
