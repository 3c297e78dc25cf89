#include "desktop/announcement.h"

#include <dlfcn.h>

namespace velmor {
namespace {

/// GTK 4.14 brought it, and Debian 12 has 4.8.
void (*announcer())(GtkAccessible*, const char*, int priority) {
  static auto* const found = dlsym(RTLD_DEFAULT, "gtk_accessible_announce");
  return reinterpret_cast<void (*)(GtkAccessible*, const char*, int)>(found);
}
constexpr int kMediumPriority = 1;

}  // namespace

Announcement::Announcement(GtkWidget* shown)
    : appearing_(connectWhile<void(GtkWidget*)>(shown, "map", [this](GtkWidget* alert) {
        // Later, when whoever shows it has decided where the person goes on.
        telling_ = spawn([this, window = GTK_WIDGET(gtk_widget_get_root(alert))]() -> Task<> {
          tell(window);
          co_return;
        });
      })) {}

Announcement::~Announcement() {
  if (described_) {
    gtk_accessible_reset_property(GTK_ACCESSIBLE(described_.get()), GTK_ACCESSIBLE_PROPERTY_DESCRIPTION);
  }
}

void Announcement::tell(GtkWidget* window) {
  if (const auto announce = announcer()) {
    return announce(GTK_ACCESSIBLE(window), text_.c_str(), kMediumPriority);
  }
  if (GtkWidget* focus = gtk_root_get_focus(GTK_ROOT(window))) return describe(focus);
  focusing_ = connectWhile<void(GtkWindow*, GParamSpec*)>(
      window, "notify::focus-widget",
      [this](GtkWindow* changed, auto*) { describe(gtk_window_get_focus(changed)); });
}

void Announcement::describe(GtkWidget* focus) {
  if (!focus) return;
  focusing_.reset();
  // A screen reader knows the entry, and not the text within.
  described_ = Ref<GtkWidget>::keep(GTK_IS_TEXT(focus) ? gtk_widget_get_parent(focus) : focus);
  gtk_accessible_update_property(GTK_ACCESSIBLE(described_.get()), GTK_ACCESSIBLE_PROPERTY_DESCRIPTION,
                                 text_.c_str(), -1);
}

}  // namespace velmor
