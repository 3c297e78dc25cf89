#include "bridge/plugins.h"

#include "core/desktop_failure.h"

namespace velmor {

Task<Json> Plugins::call(std::string plugin, PageCall call) const {
  const auto found = methods_.find({std::move(plugin), call.method});
  if (found == methods_.end()) throw DesktopFailure::unsupported();
  co_return co_await found->second(std::move(call));
}

}  // namespace velmor
