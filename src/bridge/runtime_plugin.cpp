#include "bridge/shell_plugins.h"
#include "core/build_settings.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "identity/cognito_configuration.h"

namespace velmor {
namespace {

struct RuntimePlugin {
  NativeRuntime& runtime;
  PageHost& host;

  Task<Json> initialize(PageCall) {
    // The page counts as not ready until it says so itself.
    runtime.setReady(false);
    co_return {{"version", 1},
               {"platform", "macos"},
               {"isActive", host.isActive()},
               {"appVersion", build::kVersion},
               {"safeArea", {{"top", 0}, {"bottom", 0}, {"left", 0}, {"right", 0}}},
               {"cognito", NativeCognitoConfiguration::load().payload()},
               {"capabilities", DesktopPolicy::kCapabilities}};
  }

  Task<Json> setReady(PageCall call) {
    const bool ready = optionalFlag(call.options, "ready").value_or(true);
    co_return {{"links", runtime.setReady(ready, optionalText(call.options, "route"))}};
  }

  Task<Json> drainLinks(PageCall) { co_return {{"links", runtime.drainLinks()}}; }

  Task<Json> billingAvailability(PageCall) { co_return {{"canOpenWebsite", true}}; }

  Task<Json> openBillingWebsite(PageCall) {
    co_return {{"opened", host.openOutside(std::string(build::kServiceOrigin) + "/subscriptions")}};
  }

  Task<Json> openExternal(PageCall call) {
    const auto url = Url::parse(DesktopPolicy::requiredString("url", call.options));
    if (!url || !DesktopPolicy::isAllowedExternalURL(*url)) throw DesktopFailure::invalidInput();
    if (DesktopPolicy::isResearchSiteURL(url)) {
      host.openResearch(url->text(), call.account);
      co_return {{"opened", true}};
    }
    co_return {{"opened", host.openOutside(url->text())}};
  }

  Task<Json> openAccount(PageCall call) {
    co_return {
        {"opened", host.openAccount(optionalText(call.options, "section"), call.session.authorization)}};
  }

  Task<Json> openIntegration(PageCall call) {
    co_return co_await call.integration->open(std::move(call.options), call.session);
  }

  Task<Json> cancelIntegration(PageCall call) {
    call.integration->cancel();
    co_return Json::object();
  }
};

}  // namespace

void addRuntimePlugin(Plugins& plugins, NativeRuntime& runtime, PageHost& host) {
  plugins.add("VelmorRuntime", RuntimePlugin{runtime, host},
              {{"initialize", &RuntimePlugin::initialize},
               {"setReady", &RuntimePlugin::setReady},
               {"drainLinks", &RuntimePlugin::drainLinks},
               {"billingAvailability", &RuntimePlugin::billingAvailability},
               {"openBillingWebsite", &RuntimePlugin::openBillingWebsite},
               {"openExternal", &RuntimePlugin::openExternal},
               {"openAccount", &RuntimePlugin::openAccount},
               {"openIntegration", &RuntimePlugin::openIntegration},
               {"cancelIntegration", &RuntimePlugin::cancelIntegration}});
}

}  // namespace velmor
