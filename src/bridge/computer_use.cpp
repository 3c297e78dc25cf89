#include "bridge/computer_use.h"

#include <memory>
#include <tuple>
#include <utility>

#include "core/desktop_failure.h"
#include "research/research_request.h"
#include "runs/computer_use_capabilities.h"

namespace velmor {
namespace {

struct ComputerUse {
  ComputerUseServices with;

  Task<Json> handle(PageCall call) {
    if (call.method == "capabilities") {
      // What this program can do does not depend on what it is asked to do.
      if (!call.options.empty()) throw DesktopFailure::invalidInput();
      co_return co_await capabilities(call.account);
    }
    SCCRunPolicy::requireKnownAction(call.options);
    call.options.erase("action_id");
    co_return co_await route(std::move(call));
  }

  Task<Json> capabilities(OfflineAccount account) {
    const auto catalog =
        co_await outcome(with.api.request({.method = "GET", .path = "capabilities"}, account));
    co_await stopIfCancelled();
    const auto login = co_await outcome(with.logins.load(account));
    const bool isOffered = catalog.succeeded() && catalog.value().status == 200;
    co_return computerUseCapabilities(isOffered ? catalog.value().object : Json(),
                                      login.succeeded() && login.value().has_value());
  }

  Task<Json> route(PageCall call) {
    const auto& [method, options, account] = std::tie(call.method, call.options, call.account);
    if (method == "start" || method == "openSource" || method == "open") with.browser.personAsks();
    if (method == "start") co_return co_await with.runs.runs.start(options, account);
    if (method == "getRun") co_return co_await with.runs.runs.getRun(options, account);
    if (method == "listRuns") co_return co_await with.runs.runs.listRuns(options, account);
    if (method == "bindParent") co_return co_await with.runs.runs.bindParent(options, account);
    if (method == "openSource") co_return co_await with.runs.sources.openSource(options, account);
    if (method == "skipSearch") co_return co_await with.runs.controls.skipSearch(options, account);
    if (method == "pauseRun") co_return co_await with.runs.controls.pauseRun(options, account);
    if (method == "cancel") co_return co_await with.runs.controls.cancel(options, account);
    if (!options.empty()) throw DesktopFailure::unsupported();
    if (method == "openConnection") {
      with.settings.show(settings_sections::kConnections);
      co_return {{"opened", true}};
    }
    if (method != "open") throw DesktopFailure::unsupported();
    with.browser.show(account, true);
    co_return {{"opened", true}};
  }
};

}  // namespace

void addComputerUsePlugin(Plugins& plugins, const ComputerUseServices& services) {
  const auto commands = std::make_shared<ComputerUse>(services);
  plugins.addOthers("VelmorAutomation", [commands](PageCall call) -> Task<Json> {
    co_return co_await commands->handle(std::move(call));
  });
}

}  // namespace velmor
