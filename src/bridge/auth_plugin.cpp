#include "auth/auth_service.h"
#include "bridge/shell_plugins.h"

namespace velmor {
namespace {

Task<Json> getLocalSession(PageCall) {
  co_return (co_await NativeAuthService::shared().localSession()).payload();
}

Task<Json> getSession(PageCall call) {
  const auto session = co_await NativeAuthService::shared().getSession(
      optionalFlag(call.options, "forceRefresh").value_or(false), optionalFlag(call.options, "offline"));
  co_return session.payload();
}

}  // namespace

void addAuthPlugin(Plugins& plugins) {
  plugins.add("VelmorAuth", "getLocalSession", getLocalSession);
  plugins.add("VelmorAuth", "getSession", getSession);
}

}  // namespace velmor
