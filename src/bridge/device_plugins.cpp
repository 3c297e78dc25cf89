#include <unicode/locid.h>

#include "bridge/page_host.h"
#include "bridge/shell_plugins.h"
#include "core/build_settings.h"
#include "core/desktop_failure.h"
#include "desktop/desktop_preferences.h"
#include "platform/network_state.h"

namespace velmor {
namespace {

Task<Json> setAppearance(PageCall call) {
  const auto appearance = DesktopAppearance::fromRawValue(optionalText(call.options, "value").value_or(""));
  if (!appearance || call.options.size() != 1) throw DesktopFailure::invalidInput();
  DesktopPreferences::shared().setAppearance(*appearance);
  co_return Json::object();
}

Task<Json> getInfo(PageCall) {
  co_return {{"name", "Velmor.Law"},
             {"id", "law.velmor.desktop"},
             {"version", build::kVersion},
             {"build", build::kNumber}};
}

Task<Json> getState(PageCall) { co_return {{"isActive", PageHost::shared().isActive()}}; }

Task<Json> getAppLanguage(PageCall) {
  const std::string language = icu::Locale::getDefault().getLanguage();
  co_return {{"value", language.empty() ? "en" : language}};
}

Task<Json> getStatus(PageCall) { co_return {{"connected", NetworkState::shared().connected()}}; }

/// The page may ask for what a desktop does not have, such as a keyboard on the screen.
Task<Json> nothing(PageCall) { co_return Json::object(); }

}  // namespace

void addDevicePlugins(Plugins& plugins) {
  plugins.add("App", "setAppearance", setAppearance);
  plugins.add("App", "getInfo", getInfo);
  plugins.add("App", "getState", getState);
  plugins.add("App", "getAppLanguage", getAppLanguage);
  plugins.addOthers("App", nothing);
  plugins.addOthers("Network", getStatus);
  plugins.addOthers("Keyboard", nothing);
}

}  // namespace velmor
