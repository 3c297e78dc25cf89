/*
 * Makes the single GTK widgets of the sign-in screens and the layout that holds their column in
 * the middle. The texts share one maker and differ in their accessible role, and the buttons share
 * another and differ in style. `entry` and `labelled` are used in turn: the first makes the input,
 * the second puts it under its visible name and ties the two together for screen readers.
 * `centred` leaves its sizes to `measure` and `allocate`, which find the column as the first child
 * and the notice as data on the room.
 */
#include "auth/authentication_widgets.h"

#include <adwaita.h>

#include <algorithm>

#include "desktop/long_words.h"
#include "desktop/one_line.h"
#include "platform/gobject.h"

namespace velmor::auth_widgets {
namespace {

GtkWidget* text(const std::string& content, const char* style, GtkAccessibleRole role) {
  // The role is given as a property at creation, because `gtk_label_new` has no argument for it.
  auto* label = static_cast<GtkWidget*>(g_object_new(GTK_TYPE_LABEL, "accessible-role", role, nullptr));
  gtk_label_set_text(GTK_LABEL(label), content.c_str());
  breakLongWords(GTK_LABEL(label));
  gtk_label_set_justify(GTK_LABEL(label), GTK_JUSTIFY_CENTER);
  gtk_widget_add_css_class(label, style);
  return label;
}

GtkWidget* button(const std::string& name, const std::string& content, const std::function<void()>& onClick) {
  GtkWidget* made = gtk_button_new_with_label(content.c_str());
  gtk_widget_set_name(made, name.c_str());
  // Stays when an image takes the place of the text.
  gtk_accessible_update_property(GTK_ACCESSIBLE(made), GTK_ACCESSIBLE_PROPERTY_LABEL, content.c_str(), -1);
  // The handler keeps its own copy of `onClick`, so the caller's may go as soon as the button is
  // made.
  connect<void(GtkButton*)>(made, "clicked", [onClick](auto*) { onClick(); });
  return made;
}

GtkInputPurpose purpose(AuthenticationScreen::Field::Kind kind) {
  using enum AuthenticationScreen::Field::Kind;
  switch (kind) {
    case name:
      return GTK_INPUT_PURPOSE_NAME;
    case email:
      return GTK_INPUT_PURPOSE_EMAIL;
    case code:
      return GTK_INPUT_PURPOSE_DIGITS;
    // A password also ends up here, but `entry` never asks for its purpose.
    default:
      return GTK_INPUT_PURPOSE_FREE_FORM;
  }
}

// The layout of `centred`, whose one child is the column.

GtkSizeRequestMode growsWithWidth(GtkWidget*) { return GTK_SIZE_REQUEST_HEIGHT_FOR_WIDTH; }

// The room asks for just what its column asks for. The baselines are left untouched.
void measure(GtkWidget* room, GtkOrientation orientation, int across, int* least, int* wished, int*, int*) {
  gtk_widget_measure(gtk_widget_get_first_child(room), orientation, across, least, wished, nullptr, nullptr);
}

// Places the column twice: first at the top, to learn the height of the notice at this width, then
// at its final height in the room.
void allocate(GtkWidget* room, int width, int height, int) {
  GtkWidget* column = gtk_widget_get_first_child(room);
  int wished = 0;
  gtk_widget_measure(column, GTK_ORIENTATION_VERTICAL, width, nullptr, &wished, nullptr, nullptr);
  // The column gets the height it wishes, or all there is when that is less.
  GtkAllocation place{0, 0, width, std::min(wished, height)};
  // Only laid out does the notice know its height.
  gtk_widget_size_allocate(column, &place, -1);
  auto* notice = static_cast<GtkWidget*>(g_object_get_data(G_OBJECT(room), "notice"));
  const int extra = gtk_widget_get_visible(notice) ? gtk_widget_get_height(notice) : 0;
  // Half of the notice's height is added back, so the top stays put. In a room of 600, a column of
  // 360 starts at 120; with a notice of 40 it is 400 tall, and (200 + 40) / 2 is 120 again. The
  // upper bound keeps the bottom inside: a column of 590 with that notice would start at 25, but
  // only 10 are free. A column that fills the room starts at 0.
  place.y = std::min((height - place.height + extra) / 2, height - place.height);
  gtk_widget_size_allocate(column, &place, -1);
}

}  // namespace

GtkWidget* label(const std::string& content, const char* style) {
  return text(content, style, GTK_ACCESSIBLE_ROLE_LABEL);
}
GtkWidget* heading(const std::string& content, const char* style) {
  return text(content, style, GTK_ACCESSIBLE_ROLE_HEADING);
}
GtkWidget* alert(const std::string& content, const char* style) {
  return text(content, style, GTK_ACCESSIBLE_ROLE_ALERT);
}

GtkWidget* artwork(const char* name, int size) {
  GtkWidget* image = gtk_image_new_from_icon_name(name);
  gtk_image_set_pixel_size(GTK_IMAGE(image), size);
  return image;
}

GtkWidget* wideButton(const char* name, const std::string& content, const std::function<void()>& onClick) {
  GtkWidget* made = button(name, content, onClick);
  gtk_widget_add_css_class(made, "wide");
  return made;
}

GtkWidget* textButton(const std::string& name, const std::string& content,
                      const std::function<void()>& onClick) {
  GtkWidget* made = button(name, content, onClick);
  gtk_widget_add_css_class(made, "text");
  gtk_widget_set_halign(made, GTK_ALIGN_CENTER);
  return made;
}

GtkWidget* spinner() {
  GtkWidget* made = gtk_spinner_new();
  gtk_widget_set_halign(made, GTK_ALIGN_CENTER);
  gtk_widget_set_valign(made, GTK_ALIGN_CENTER);
  gtk_spinner_start(GTK_SPINNER(made));
  return made;
}

GtkWidget* divider(const char* content) {
  GtkWidget* row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 12);
  gtk_widget_add_css_class(row, "divider");
  for (GtkWidget* part : {gtk_separator_new(GTK_ORIENTATION_HORIZONTAL), gtk_label_new(content),
                          gtk_separator_new(GTK_ORIENTATION_HORIZONTAL)}) {
    // Only the two lines expand, and they share the free width equally, which keeps the text
    // between them in the middle.
    gtk_widget_set_hexpand(part, GTK_IS_SEPARATOR(part));
    gtk_widget_set_valign(part, GTK_ALIGN_CENTER);
    gtk_box_append(GTK_BOX(row), part);
  }
  return row;
}

GtkWidget* entry(const AuthenticationScreen::Field& field) {
  const bool secret = field.kind == AuthenticationScreen::Field::Kind::password;
  GtkWidget* made = secret ? gtk_password_entry_new() : gtk_entry_new();
  gtk_widget_set_name(made, field.id.c_str());
  pasteOneLine(made);
  // Set by property name, as both kinds of entry have this property but share no function for it.
  g_object_set(made, "placeholder-text", field.placeholder.c_str(), nullptr);
  if (secret) {
    gtk_password_entry_set_show_peek_icon(GTK_PASSWORD_ENTRY(made), TRUE);
  } else {
    // Only for the plain entry; `GtkPasswordEntry` has neither of these properties.
    g_object_set(made, "input-purpose", purpose(field.kind), "input-hints",
                 GTK_INPUT_HINT_PRIVATE | GTK_INPUT_HINT_NO_SPELLCHECK, nullptr);
  }
  return made;
}

GtkWidget* labelled(const AuthenticationScreen::Field& field, GtkWidget* entry) {
  GtkWidget* box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 6);
  GtkWidget* name = label(field.label, "field-label");
  gtk_widget_set_halign(name, GTK_ALIGN_START);
  // The null ends the list of labelling widgets, and the -1 ends the list of relations. Both are
  // needed.
  gtk_accessible_update_relation(GTK_ACCESSIBLE(entry), GTK_ACCESSIBLE_RELATION_LABELLED_BY, name, nullptr,
                                 -1);
  gtk_box_append(GTK_BOX(box), name);
  gtk_box_append(GTK_BOX(box), entry);
  return box;
}

GtkWidget* centred(GtkWidget* column, GtkWidget* notice) {
  GtkWidget* room = adw_bin_new();
  adw_bin_set_child(ADW_BIN(room), column);
  // Only the pointer is stored, without a reference, so the notice must live as long as the room
  // lays itself out.
  g_object_set_data(G_OBJECT(room), "notice", notice);
  // Takes the place of the bin's own layout, which would give the child the whole room.
  gtk_widget_set_layout_manager(room, gtk_custom_layout_new(growsWithWidth, measure, allocate));
  return room;
}

void bringIntoView(GtkWidget* widget) {
  constexpr int kAround = 16;
  const auto scroll = [](GtkWidget* target, GdkFrameClock*, gpointer) -> gboolean {
    // A widget that was just added has no height until it is laid out, so this tries again at the
    // next frame.
    if (gtk_widget_get_height(target) == 0) return G_SOURCE_CONTINUE;
    GtkWidget* window = gtk_widget_get_ancestor(target, GTK_TYPE_SCROLLED_WINDOW);
    GtkWidget* viewport = gtk_scrolled_window_get_child(GTK_SCROLLED_WINDOW(window));
    graphene_rect_t place;
    // Measured against the viewport's child, not the window, so the result doesn't depend on how
    // far it is scrolled. The widget has to be inside a scrolled window.
    if (!gtk_widget_compute_bounds(target, gtk_widget_get_first_child(viewport), &place))
      return G_SOURCE_REMOVE;
    // Scrolls no further than needed, and not at all if the range is in view. A widget at 500 with
    // a height of 40 asks for 484 to 556.
    gtk_adjustment_clamp_page(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(window)),
                              place.origin.y - kAround, place.origin.y + place.size.height + kAround);
    return G_SOURCE_REMOVE;
  };
  gtk_widget_add_tick_callback(widget, scroll, nullptr, nullptr);
}

}  // namespace velmor::auth_widgets
