#include "desktop/announcement.h"

#include <dlfcn.h>

#include <utility>

namespace velmor {
namespace {

/// GTK 4.14 brought it, and Debian 12 has 4.8.
void (*announcer())(GtkAccessible*, const char*, int priority) {
  static auto* const found = dlsym(RTLD_DEFAULT, "gtk_accessible_announce");
  return reinterpret_cast<void (*)(GtkAccessible*, const char*, int)>(found);
}
constexpr int kMediumPriority = 1;

}  // namespace

void announce(GtkWindow* window, const std::string& text) {
  if (const auto tell = announcer()) tell(GTK_ACCESSIBLE(window), text.c_str(), kMediumPriority);
}

Announcement::Announcement(GtkWidget* shown)
    : shown_(shown),
      appearing_(connectWhile<void(GtkWidget*)>(shown, "map", [this](auto*) { tellSoon(); })) {}

void Announcement::setText(const std::string& text) {
  if (std::exchange(text_, text) != text && gtk_widget_get_mapped(shown_)) tellSoon();
}

void Announcement::tellSoon() {
  // Later, when whoever shows it has decided where the person goes on.
  telling_ = spawn([this, window = GTK_WINDOW(gtk_widget_get_root(shown_))]() -> Task<> {
    tell(window);
    co_return;
  });
}

Announcement::~Announcement() { forget(); }

void Announcement::forget() {
  if (!described_) return;
  gtk_accessible_reset_property(GTK_ACCESSIBLE(described_.get()), GTK_ACCESSIBLE_PROPERTY_DESCRIPTION);
}

void Announcement::tell(GtkWindow* window) {
  if (announcer()) {
    // A window that nobody is in keeps its news until somebody comes.
    if (!gtk_window_is_active(window)) return tellAfter(window, "notify::is-active");
    waiting_.reset();
    return announce(window, text_);
  }
  GtkWidget* focus = gtk_window_get_focus(window);
  if (!focus) return tellAfter(window, "notify::focus-widget");
  waiting_.reset();
  // Of an earlier time that the text appeared.
  forget();
  // A screen reader knows the entry, and not the text within.
  described_ = Ref<GtkWidget>::keep(GTK_IS_TEXT(focus) ? gtk_widget_get_parent(focus) : focus);
  gtk_accessible_update_property(GTK_ACCESSIBLE(described_.get()), GTK_ACCESSIBLE_PROPERTY_DESCRIPTION,
                                 text_.c_str(), -1);
}

void Announcement::tellAfter(GtkWindow* window, const char* change) {
  if (waiting_) return;
  waiting_ = connectWhile<void(GtkWindow*, GParamSpec*)>(
      window, change, [this](GtkWindow* changed, auto*) { tell(changed); });
}

}  // namespace velmor
