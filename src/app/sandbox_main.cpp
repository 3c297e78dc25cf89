#include <glib.h>

#include <cstdio>
#include <system_error>

#include "app/desktop_app.h"
#include "core/record_json.h"
#include "platform/files.h"

namespace {

constexpr auto kLongestFile = 1 << 20;

/// The folder in which the sandbox keeps its state, and this edition its own beside it.
std::filesystem::path sandboxFolder() {
  if (const char* chosen = g_getenv("VELMOR_SANDBOX")) return chosen;
  return std::filesystem::path(g_get_user_state_dir()) / "velmor-law-sandbox";
}

/// A network that is gone while the sandbox's folder holds a file named "offline".
class SwitchedNetwork : public velmor::NetworkState {
 public:
  explicit SwitchedNetwork(const std::filesystem::path& folder)
      : NetworkState(!std::filesystem::exists(folder / "offline")) {
    const auto file = velmor::Ref<GFile>::adopt(g_file_new_for_path((folder / "offline").c_str()));
    watch_ = velmor::Ref<GFileMonitor>::adopt(
        g_file_monitor_file(file.get(), G_FILE_MONITOR_NONE, nullptr, nullptr));
    changes_ = velmor::connectWhile<void(GFileMonitor*, GFile*, GFile*, GFileMonitorEvent)>(
        watch_.get(), "changed",
        [this](auto*, GFile* offline, auto*, auto) { set(!g_file_query_exists(offline, nullptr)); });
  }

 private:
  velmor::Ref<GFileMonitor> watch_;
  std::unique_ptr<velmor::Connection> changes_;
};

/// Everything outside the program is the sandbox; see sandbox/README.md.
velmor::Surroundings sandbox(const std::filesystem::path& folder) {
  const auto places =
      velmor::parseJson(velmor::textOf(velmor::readFile(folder / "sandbox.json", kLongestFile)));
  const auto proxy = places.at("proxy").get<std::string>();
  return {.applicationId = "law.velmor.desktop.sandbox",
          .dataFolder = folder / "program",
          .keyringLabel = "Velmor.Law sandbox",
          .http = {.proxy = proxy, .authorities = places.at("authority").get<std::string>()},
          .web = {.proxy = proxy, .certificates = places.at("certificates").get<std::string>()},
          .googleInBrowser = false,
          .networkState = [folder] { return std::make_unique<SwitchedNetwork>(folder); },
          .updates =
              [places] {
                // A sandbox that runs since before it had releases; the program works beside it all the same.
                if (!places.contains("updates")) return velmor::UpdateConfiguration();
                return velmor::fromJson<velmor::UpdateConfiguration>(places.at("updates"));
              },
          .manualUpdates = true,
          .openOutside =
              [](const std::string& url) {
                std::printf("Opened outside: %s\n", url.c_str());
                return true;
              }};
}

}  // namespace

int main(int count, char** arguments) {
  try {
    velmor::DesktopApp(sandbox(sandboxFolder())).runProcess(count, arguments);
  } catch (const std::system_error& error) {
    std::fprintf(stderr, "The sandbox does not run (%s). Start both with ./run\n", error.what());
    return EXIT_FAILURE;
  }
}
