#include "bridge/plugins.h"

#include <utility>

#include "core/desktop_failure.h"

namespace velmor {
namespace {

constexpr auto kOthers = "";

}  // namespace

void Plugins::add(const std::string& plugin, const std::string& method, Method answer) {
  methods_.insert_or_assign({plugin, method}, std::move(answer));
}

void Plugins::addOthers(const std::string& plugin, Method answer) { add(plugin, kOthers, std::move(answer)); }

Task<Json> Plugins::call(std::string plugin, PageCall call) const {
  auto found = methods_.find({plugin, call.method});
  if (found == methods_.end()) found = methods_.find({plugin, kOthers});
  if (found == methods_.end()) throw DesktopFailure::unsupported();
  co_return co_await found->second(std::move(call));
}

}  // namespace velmor
