#include <glib.h>
#include <gtk/gtk.h>

#include "app/desktop_app.h"

namespace {

velmor::Surroundings desktop() {
  // A relative one would mean another folder for each place from which the program is started.
  const char* given = g_getenv("XDG_DATA_HOME");
  if (given && !g_path_is_absolute(given)) g_unsetenv("XDG_DATA_HOME");
  const auto data = std::filesystem::path(g_get_user_data_dir());
  return {.applicationId = "law.velmor.desktop",
          .dataFolder = data / "velmor-law",
          .keyringLabel = "Velmor.Law",
          .networkState = [] { return std::make_unique<velmor::SystemNetworkState>(); },
          .openOutside =
              [](const std::string& url) {
                // Without the context the desktop may leave the browser behind our window.
                const auto context = velmor::Ref<GdkAppLaunchContext>::adopt(
                    gdk_display_get_app_launch_context(gdk_display_get_default()));
                // What this program must do without is no matter of the person's browser.
                g_app_launch_context_unsetenv(G_APP_LAUNCH_CONTEXT(context.get()), "SOUP_FORCE_HTTP1");
                return g_app_info_launch_default_for_uri(url.c_str(), G_APP_LAUNCH_CONTEXT(context.get()),
                                                         nullptr) == TRUE;
              }};
}

}  // namespace

int main(int count, char** arguments) { velmor::DesktopApp(desktop()).runProcess(count, arguments); }
