#include <unicode/locid.h>

#include "bridge/shell_plugins.h"
#include "core/build_settings.h"
#include "core/desktop_failure.h"

namespace velmor {
namespace {

struct AppPlugin {
  DesktopPreferences& preferences;
  const PageHost& host;

  Task<Json> setAppearance(PageCall call) {
    const auto appearance = DesktopAppearance::fromRawValue(optionalText(call.options, "value").value_or(""));
    if (!appearance || call.options.size() != 1) throw DesktopFailure::invalidInput();
    preferences.setAppearance(*appearance);
    co_return Json::object();
  }

  Task<Json> getInfo(PageCall) {
    co_return {{"name", "Velmor.Law"},
               {"id", "law.velmor.desktop"},
               {"version", build::kVersion},
               {"build", build::kNumber}};
  }

  Task<Json> getState(PageCall) { co_return {{"isActive", host.isActive()}}; }

  Task<Json> getAppLanguage(PageCall) {
    const std::string language = icu::Locale::getDefault().getLanguage();
    co_return {{"value", language.empty() ? "en" : language}};
  }
};

/// The page may ask for what a desktop does not have, such as a keyboard on the screen.
Task<Json> nothing(PageCall) { co_return Json::object(); }

}  // namespace

void addDevicePlugins(Plugins& plugins, DesktopPreferences& preferences, const NetworkState& network,
                      const PageHost& host) {
  plugins.add("App", AppPlugin{preferences, host},
              {{"setAppearance", &AppPlugin::setAppearance},
               {"getInfo", &AppPlugin::getInfo},
               {"getState", &AppPlugin::getState},
               {"getAppLanguage", &AppPlugin::getAppLanguage}});
  plugins.addOthers("App", nothing);
  plugins.addOthers("Network",
                    [&network](PageCall) -> Task<Json> { co_return {{"connected", network.connected()}}; });
  plugins.addOthers("Keyboard", nothing);
}

}  // namespace velmor
