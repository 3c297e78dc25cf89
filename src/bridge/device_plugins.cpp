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

  /// A launch address comes as an event.
  Task<Json> nothing(PageCall) { co_return Json::object(); }
};

struct NetworkPlugin {
  const NetworkState& network;

  Task<Json> getStatus(PageCall) { co_return {{"connected", network.connected()}}; }
};

/// What the page may ask of a keyboard on the screen, which a desktop does not have.
struct KeyboardPlugin {
  Task<Json> nothing(PageCall) { co_return Json::object(); }
};

}  // namespace

void addDevicePlugins(Plugins& plugins, DesktopPreferences& preferences, const NetworkState& network,
                      const PageHost& host) {
  // The page hears of these plug-ins' events whether it asks to or not.
  plugins.add("App", AppPlugin{preferences, host},
              {{"setAppearance", &AppPlugin::setAppearance},
               {"getInfo", &AppPlugin::getInfo},
               {"getState", &AppPlugin::getState},
               {"getAppLanguage", &AppPlugin::getAppLanguage},
               {"getLaunchUrl", &AppPlugin::nothing},
               {"addListener", &AppPlugin::nothing},
               {"removeListener", &AppPlugin::nothing},
               {"removeAllListeners", &AppPlugin::nothing}});
  plugins.add("Network", NetworkPlugin{network},
              {{"getStatus", &NetworkPlugin::getStatus},
               {"addListener", &NetworkPlugin::getStatus},
               {"removeListener", &NetworkPlugin::getStatus},
               {"removeAllListeners", &NetworkPlugin::getStatus}});
  plugins.add("Keyboard", KeyboardPlugin{},
              {{"hide", &KeyboardPlugin::nothing},
               {"setAccessoryBarVisible", &KeyboardPlugin::nothing},
               {"setScroll", &KeyboardPlugin::nothing},
               {"setStyle", &KeyboardPlugin::nothing},
               {"setResizeMode", &KeyboardPlugin::nothing},
               {"getResizeMode", &KeyboardPlugin::nothing},
               {"addListener", &KeyboardPlugin::nothing},
               {"removeListener", &KeyboardPlugin::nothing},
               {"removeAllListeners", &KeyboardPlugin::nothing}});
}

}  // namespace velmor
