#include "bridge/visible_content.h"

#include "core/desktop_failure.h"
#include "core/identifiers.h"
#include "core/record_json.h"

namespace velmor {
namespace {

constexpr auto kCapture = "automationCapture";
constexpr auto kPageSurface = "sccCaptureV2";

}  // namespace

ContentResource resourceFrom(const Json& options) {
  const auto found = options.find("resource");
  if (found == options.end() || !found->is_object()) throw DesktopFailure::invalidInput();
  auto resource = fromJson<ContentResource>(*found);
  resource.validate();
  if (resource.kind != kCapture) return resource;
  if (!isUuid(resource.id) || resource.surface.value_or(kPageSurface) != kPageSurface) {
    throw DesktopFailure::unsupported();
  }
  return resource;
}

bool isBridgeVisible(const ContentResource& resource) {
  return resource.kind != kCapture || (resource.surface == kPageSurface && isUuid(resource.id));
}

OfflineStatus bridgeVisibleStatus(OfflineStatus status) {
  std::erase_if(status.jobs, [](const OfflineJob& job) { return !isBridgeVisible(job.resource); });
  return status;
}

}  // namespace velmor
