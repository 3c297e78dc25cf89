#include "desktop/style_sheet.h"

#include <adwaita.h>

#include "platform/gobject.h"
#include "platform/resources.h"

namespace velmor {
namespace {

GtkCssProvider* makeProvider() {
  auto* provider = gtk_css_provider_new();
  auto* manager = adw_style_manager_get_default();
  const auto load = [provider, manager](auto&&...) {
    const char* file = adw_style_manager_get_dark(manager) ? "style/dark.css" : "style/light.css";
    gtk_css_provider_load_from_path(provider, resource(file).c_str());
  };
  load();
  connect<void(AdwStyleManager*, GParamSpec*)>(manager, "notify::dark", load);
  auto* display = gdk_display_get_default();
  gtk_style_context_add_provider_for_display(display, GTK_STYLE_PROVIDER(provider),
                                             GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
  // A text that can be copied must not look chosen as soon as its window opens.
  g_object_set(gtk_settings_get_for_display(display), "gtk-label-select-on-focus", FALSE, nullptr);
  gtk_icon_theme_add_search_path(gtk_icon_theme_get_for_display(display), resource("icons").c_str());
  return provider;
}

}  // namespace

void useStyleSheet() { [[maybe_unused]] static auto* const provider = makeProvider(); }

}  // namespace velmor
