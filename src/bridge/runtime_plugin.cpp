#include "bridge/page_host.h"
#include "bridge/shell_plugins.h"
#include "core/build_settings.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/native_runtime.h"
#include "identity/cognito_configuration.h"

namespace velmor {
namespace {

Task<Json> initialize(PageCall) {
  // The page counts as not ready until it says so itself.
  NativeRuntime::shared().setReady(false);
  co_return {{"version", 1},
             {"platform", "macos"},
             {"isActive", PageHost::shared().isActive()},
             {"appVersion", build::kVersion},
             {"safeArea", {{"top", 0}, {"bottom", 0}, {"left", 0}, {"right", 0}}},
             {"cognito", NativeCognitoConfiguration::load().payload()},
             {"capabilities", DesktopPolicy::kCapabilities}};
}

Task<Json> setReady(PageCall call) {
  const bool ready = optionalFlag(call.options, "ready").value_or(true);
  co_return {{"links", NativeRuntime::shared().setReady(ready, optionalText(call.options, "route"))}};
}

Task<Json> drainLinks(PageCall) { co_return {{"links", NativeRuntime::shared().drainLinks()}}; }

Task<Json> billingAvailability(PageCall) { co_return {{"canOpenWebsite", true}}; }

Task<Json> openBillingWebsite(PageCall) {
  co_return {
      {"opened", PageHost::shared().openOutside(std::string(build::kServiceOrigin) + "/subscriptions")}};
}

Task<Json> openExternal(PageCall call) {
  const auto url = Url::parse(DesktopPolicy::requiredString("url", call.options));
  if (!url || !DesktopPolicy::isAllowedExternalURL(*url)) throw DesktopFailure::invalidInput();
  // The research site opens in the research browser only.
  if (DesktopPolicy::isResearchSiteURL(url)) throw DesktopFailure::unsupported();
  co_return {{"opened", PageHost::shared().openOutside(url->text())}};
}

Task<Json> openIntegration(PageCall call) {
  const SessionGuard session{NativeAuthSessionFence::shared(), call.authorization};
  co_return co_await call.integration->open(std::move(call.options), session);
}

Task<Json> cancelIntegration(PageCall call) {
  call.integration->cancel();
  co_return Json::object();
}

}  // namespace

void addRuntimePlugin(Plugins& plugins) {
  plugins.add("VelmorRuntime", "initialize", initialize);
  plugins.add("VelmorRuntime", "setReady", setReady);
  plugins.add("VelmorRuntime", "drainLinks", drainLinks);
  plugins.add("VelmorRuntime", "billingAvailability", billingAvailability);
  plugins.add("VelmorRuntime", "openBillingWebsite", openBillingWebsite);
  plugins.add("VelmorRuntime", "openExternal", openExternal);
  plugins.add("VelmorRuntime", "openIntegration", openIntegration);
  plugins.add("VelmorRuntime", "cancelIntegration", cancelIntegration);
}

}  // namespace velmor
