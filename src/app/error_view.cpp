#include "app/error_view.h"

#include <utility>

#include "platform/gobject.h"

namespace velmor {

GtkWidget* errorView(const std::string& message, std::function<void()> retry) {
  GtkWidget* box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 20);
  gtk_widget_set_halign(box, GTK_ALIGN_CENTER);
  gtk_widget_set_valign(box, GTK_ALIGN_CENTER);
  for (const auto set : {gtk_widget_set_margin_top, gtk_widget_set_margin_bottom, gtk_widget_set_margin_start,
                         gtk_widget_set_margin_end}) {
    set(box, 40);
  }

  GtkWidget* title = gtk_label_new("Velmor.Law");
  gtk_widget_add_css_class(title, "title-1");
  GtkWidget* text = gtk_label_new(message.c_str());
  gtk_label_set_wrap(GTK_LABEL(text), TRUE);
  gtk_label_set_justify(GTK_LABEL(text), GTK_JUSTIFY_CENTER);
  gtk_label_set_max_width_chars(GTK_LABEL(text), 60);
  GtkWidget* button = gtk_button_new_with_label("Retry");
  gtk_widget_set_halign(button, GTK_ALIGN_CENTER);
  gtk_widget_add_css_class(button, "pill");
  gtk_widget_add_css_class(button, "suggested-action");
  connect<void(GtkButton*)>(button, "clicked", [retry = std::move(retry)](GtkButton*) { retry(); });

  // Whoever can't see the message hears it with the button where they go on.
  gtk_accessible_update_property(GTK_ACCESSIBLE(button), GTK_ACCESSIBLE_PROPERTY_DESCRIPTION, message.c_str(),
                                 -1);
  connect<void(GtkWidget*)>(button, "map", [](GtkWidget* shown) { gtk_widget_grab_focus(shown); });

  for (GtkWidget* child : {title, text, button}) gtk_box_append(GTK_BOX(box), child);
  return box;
}

}  // namespace velmor
