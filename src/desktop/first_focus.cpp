#include "desktop/first_focus.h"

#include <dlfcn.h>
#include <webkit/webkit.h>

#include "core/clock.h"

namespace velmor {
namespace {

// GTK keeps to itself when the desktop has answered. Telling it again and again would cut off what is being
// read.
constexpr auto kLongestAnswer = std::chrono::seconds(1);

constexpr int kFocused = 1;

}  // namespace

Running<> tellFirstFocus(GtkWindow* window) {
  return spawn([window]() -> Task<> {
    co_await Clock::system().sleep(kLongestAnswer);
    // GTK 4.18 brought it, and Debian 12 has 4.8.
    static auto* const tell = reinterpret_cast<void (*)(GtkAccessible*, int state)>(
        dlsym(RTLD_DEFAULT, "gtk_accessible_update_platform_state"));
    GtkWidget* focus = gtk_window_get_focus(window);
    if (!tell || !focus || !gtk_window_is_active(window)) co_return;
    if (WEBKIT_IS_WEB_VIEW(focus)) co_return;  // The page tells by itself, and where in it.
    // A screen reader knows the entry, and not the text within.
    tell(GTK_ACCESSIBLE(GTK_IS_TEXT(focus) ? gtk_widget_get_parent(focus) : focus), kFocused);
  });
}

}  // namespace velmor
