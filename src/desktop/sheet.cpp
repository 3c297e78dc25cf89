#include "desktop/sheet.h"

#include <utility>

namespace velmor {
namespace {

void closeWithEscape(GtkWidget* window) {
  GtkEventController* keys = gtk_shortcut_controller_new();
  GtkShortcutTrigger* escape = gtk_keyval_trigger_new(GDK_KEY_Escape, GdkModifierType(0));
  gtk_shortcut_controller_add_shortcut(GTK_SHORTCUT_CONTROLLER(keys),
                                       gtk_shortcut_new(escape, gtk_named_action_new("window.close")));
  gtk_widget_add_controller(window, keys);
}

}  // namespace

Sheet::Sheet(const Setup& setup, const std::function<void()>& onCancel)
    : window_(Ref<AdwWindow>::keep(ADW_WINDOW(adw_window_new()))),
      title_(ADW_WINDOW_TITLE(adw_window_title_new(setup.title.c_str(), nullptr))) {
  auto* window = GTK_WINDOW(window_.get());
  gtk_window_set_title(window, setup.title.c_str());
  gtk_window_set_transient_for(window, setup.parent.get());
  gtk_window_set_modal(window, TRUE);
  gtk_window_set_default_size(window, setup.width, setup.height);

  GtkWidget* cancel = gtk_button_new_with_label("Cancel");
  GtkWidget* header = adw_header_bar_new();
  adw_header_bar_set_show_start_title_buttons(ADW_HEADER_BAR(header), FALSE);
  adw_header_bar_set_show_end_title_buttons(ADW_HEADER_BAR(header), FALSE);
  adw_header_bar_set_title_widget(ADW_HEADER_BAR(header), GTK_WIDGET(title_));
  adw_header_bar_pack_start(ADW_HEADER_BAR(header), cancel);

  GtkWidget* column = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  gtk_box_append(GTK_BOX(column), header);
  gtk_widget_set_vexpand(setup.content.get(), TRUE);
  gtk_box_append(GTK_BOX(column), setup.content.get());
  adw_window_set_content(window_.get(), column);
  closeWithEscape(GTK_WIDGET(window));

  connections_[0] = connectWhile<void(GtkButton*)>(cancel, "clicked", [onCancel](auto*) { onCancel(); });
  connections_[1] = connectWhile<gboolean(GtkWindow*)>(window, "close-request", [onCancel](auto*) {
    onCancel();
    return TRUE;
  });
  // A window can't take along one that others still hold, so this one watches for its parent's end.
  connections_[2] =
      connectWhile<void(GtkWidget*)>(setup.parent.get(), "unrealize", [onCancel](auto*) { onCancel(); });
  gtk_window_present(window);
}

Sheet::~Sheet() {
  for (auto& connection : connections_) connection.reset();
  gtk_window_destroy(GTK_WINDOW(window_.get()));
}

void Sheet::setSubtitle(const std::string& text) { adw_window_title_set_subtitle(title_, text.c_str()); }

}  // namespace velmor
