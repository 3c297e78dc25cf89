#include "bridge/computer_use.h"

#include "core/desktop_failure.h"
#include "research/research_request.h"

namespace velmor {
namespace {

struct ComputerUse {
  DesktopSettingsController& settings;
  SCCBrowser& browser;

  Task<Json> handle(PageCall call) {
    // What this program can do does not depend on what it is asked to do.
    if (call.method == "capabilities" && !call.options.empty()) throw DesktopFailure::invalidInput();
    SCCRunPolicy::requireKnownAction(call.options);
    call.options.erase("action_id");
    co_return co_await route(std::move(call));
  }

  Task<Json> route(PageCall call) {
    if (call.method == "openConnection" && call.options.empty()) {
      settings.show(settings_sections::kConnections);
      co_return {{"opened", true}};
    }
    if (call.method == "open" && call.options.empty()) {
      browser.show(call.account, true);
      co_return {{"opened", true}};
    }
    throw DesktopFailure::unsupported();
  }
};

}  // namespace

void addComputerUsePlugin(Plugins& plugins, DesktopSettingsController& settings, SCCBrowser& browser) {
  const auto commands = std::make_shared<ComputerUse>(settings, browser);
  plugins.addOthers("VelmorAutomation", [commands](PageCall call) -> Task<Json> {
    co_return co_await commands->handle(std::move(call));
  });
}

}  // namespace velmor
