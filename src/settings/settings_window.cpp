#include "settings/settings_window.h"

#include <utility>

#include "desktop/program_window.h"
#include "desktop/scrolling.h"

namespace velmor {
namespace {

constexpr int kWidth = 860;
constexpr int kHeight = 687;  // With its title bar.
constexpr int kSidebar = 190;

GtkWidget* newWindow(GtkWidget* sections, GtkWidget* page) {
  gtk_widget_set_size_request(sections, kSidebar, -1);
  // Titles in large text need more.
  gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(sections), GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
  gtk_widget_add_css_class(sections, "settings-sidebar");
  gtk_widget_set_hexpand(page, TRUE);
  GtkWidget* columns = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
  for (GtkWidget* part : {sections, gtk_separator_new(GTK_ORIENTATION_VERTICAL), page}) {
    gtk_box_append(GTK_BOX(columns), part);
  }
  gtk_widget_set_vexpand(columns, TRUE);
  gtk_widget_add_css_class(columns, "screen");

  GtkWidget* window = programWindow("Settings", {columns});
  // A low screen leaves it less, and then its columns scroll.
  gtk_window_set_default_size(GTK_WINDOW(window), kWidth, kHeight);
  gtk_window_set_resizable(GTK_WINDOW(window), FALSE);
  keepFromMinimizing(window);
  gtk_window_set_hide_on_close(GTK_WINDOW(window), TRUE);
  return window;
}

}  // namespace

DesktopSettingsWindow::DesktopSettingsWindow(Screens screens)
    : sections_(std::move(screens.sections)),
      page_(std::move(screens.page)),
      chosen_(std::move(screens.chosen)),
      scroller_(scrolling(page_.widget())),
      window_(Ref<GtkWidget>::keep(newWindow(scrolling(sections_.widget()), scroller_))),
      // Later versions of GTK would begin in the page, at a text that can be copied. A window that has a
      // focus before it appears is none for a screen reader.
      beginning_(connectWhile<void(GtkWidget*)>(window_.get(), "map", [this](GtkWidget* window) {
        if (!gtk_window_get_focus(GTK_WINDOW(window))) begin();
      })) {}

DesktopSettingsWindow::~DesktopSettingsWindow() { gtk_window_destroy(GTK_WINDOW(window_.get())); }

void DesktopSettingsWindow::redraw() {
  sections_.redraw();
  page_.redraw();
}

void DesktopSettingsWindow::scrollToTop() const {
  gtk_adjustment_set_value(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scroller_)), 0);
}

void DesktopSettingsWindow::beginAnew() const {
  gtk_window_set_focus(window().get(), nullptr);
  if (gtk_widget_get_mapped(window_.get())) begin();
}

void DesktopSettingsWindow::begin() const { gtk_widget_grab_focus(sections_.find(chosen_())); }

}  // namespace velmor
