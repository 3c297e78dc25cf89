/*
 * Serves the page's automation calls: it reports what is possible here, opens the browser or the
 * settings, and hands run commands to the services. `answer` takes a handler and its call, checks
 * and strips the action id, and runs the handler inside `withinCapacity`. `open`, `start` and
 * `openSource` first call `personAsks` on the browser; the commands that go through `ask` do not.
 */
#include "bridge/computer_use.h"

#include <utility>

#include "core/desktop_failure.h"
#include "platform/within_capacity.h"
#include "research/research_request.h"
#include "runs/computer_use_capabilities.h"

namespace velmor {
namespace {

struct ComputerUsePlugin {
  ComputerUseServices with;

  Task<Json> answer(PluginMethod<ComputerUsePlugin> method, PageCall call) {
    // What this program can do does not depend on what it is asked to do.
    if (call.method != "capabilities") {
      SCCRunPolicy::requireKnownAction(call.options);
      // Erased so that handlers which want empty options accept a call that had only this key:
      // with nothing but `action_id`, `open` sees an empty object. For `capabilities` the key
      // stays and is refused.
      call.options.erase("action_id");
    }
    // Questions and findings are kept on this computer.
    co_return co_await withinCapacity((this->*method)(std::move(call)));
  }

  Task<Json> capabilities(PageCall call) {
    if (!call.options.empty()) throw DesktopFailure::invalidInput();
    // A failure is kept rather than thrown, so the page still gets its capabilities when this
    // request fails.
    const auto catalog =
        co_await outcome(with.api.request({.method = "GET", .path = "capabilities"}, call.account));
    co_await stopIfCancelled();
    const auto login = co_await outcome(with.logins.load(call.account));
    // Only a status of 200 counts; otherwise an empty catalog is passed on. The order matters,
    // because `value()` may be read only after success.
    const bool isOffered = catalog.succeeded() && catalog.value().status == 200;
    co_return computerUseCapabilities(isOffered ? catalog.value().object : Json(),
                                      login.succeeded() && login.value().has_value());
  }

  Task<Json> open(PageCall call) {
    if (!call.options.empty()) throw DesktopFailure::unsupported();
    with.browser.personAsks();
    with.browser.show(call.account, true);
    co_return {{"opened", true}};
  }

  Task<Json> openConnection(PageCall call) {
    if (!call.options.empty()) throw DesktopFailure::unsupported();
    with.settings.show(settings_sections::kConnections);
    co_return {{"opened", true}};
  }

  Task<Json> start(PageCall call) {
    with.browser.personAsks();
    co_return co_await with.runs.commands.start(call.options, call.account);
  }
  Task<Json> openSource(PageCall call) {
    with.browser.personAsks();
    co_return co_await with.runs.sources.openSource(call.options, call.account);
  }
  // The command is a template argument, so each instantiation is a method of its own that can be
  // registered by name, and all pass options and account alike.
  template <auto Command>
  Task<Json> ask(PageCall call) {
    co_return co_await (with.runs.commands.*Command)(std::move(call.options), call.account);
  }
};

}  // namespace

void addComputerUsePlugin(Plugins& plugins, const ComputerUseServices& services) {
  plugins.add("VelmorAutomation", ComputerUsePlugin{services},
              {{"capabilities", &ComputerUsePlugin::capabilities},
               {"open", &ComputerUsePlugin::open},
               {"openConnection", &ComputerUsePlugin::openConnection},
               {"start", &ComputerUsePlugin::start},
               {"getRun", &ComputerUsePlugin::ask<&SCCRunCommands::getRun>},
               {"listRuns", &ComputerUsePlugin::ask<&SCCRunCommands::listRuns>},
               {"bindParent", &ComputerUsePlugin::ask<&SCCRunCommands::bindParent>},
               {"openSource", &ComputerUsePlugin::openSource},
               {"skipSearch", &ComputerUsePlugin::ask<&SCCRunCommands::skipSearch>},
               {"pauseRun", &ComputerUsePlugin::ask<&SCCRunCommands::pauseRun>},
               {"cancel", &ComputerUsePlugin::ask<&SCCRunCommands::cancel>}});
}

}  // namespace velmor
