#include <glib.h>
#include <gtk/gtk.h>

#include "app/desktop_app.h"

namespace {

velmor::Surroundings desktop() {
  const auto data = std::filesystem::path(g_get_user_data_dir());
  return {.applicationId = "law.velmor.desktop",
          .dataFolder = data / "velmor-law",
          .keyringLabel = "Velmor.Law",
          .networkState = [] { return std::make_unique<velmor::SystemNetworkState>(); },
          .openOutside =
              [](const std::string& url) {
                return g_app_info_launch_default_for_uri(url.c_str(), nullptr, nullptr) == TRUE;
              }};
}

}  // namespace

int main(int count, char** arguments) { return velmor::DesktopApp(desktop()).run(count, arguments); }
