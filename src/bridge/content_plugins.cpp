#include "bridge/content_plugins.h"

#include <utility>

#include "bridge/visible_content.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/record_json.h"
#include "core/worker.h"

namespace velmor {
namespace {

/// Captures are on this device alone.
ContentResource serviceResource(const Json& options) {
  auto resource = resourceFrom(options);
  if (resource.kind == "automationCapture") throw DesktopFailure::unsupported();
  return resource;
}

/// One that the page sends along, or else one behind an address.
Task<Document> requested(const Documents& documents, PageCall& call, bool isToBeSaved) {
  auto& options = call.options;
  auto name = optionalText(options, "fileName");
  const auto data = options.find("dataBase64");
  if (data != options.end() && data->is_string()) {
    if (optionalText(options, "ownerId") != call.account.ownerId) throw OfflineError::unauthorized();
    co_return co_await documents.sent(std::move(data->get_ref<std::string&>()),
                                      DesktopPolicy::requiredString("mimeType", options), std::move(name));
  }
  auto url = DesktopPolicy::requiredString("url", options);
  co_return isToBeSaved ? co_await documents.storedOrExported(std::move(url), std::move(name), call.account)
                        : co_await documents.stored(std::move(url), std::move(name), call.account);
}

}  // namespace

void addContentPlugin(Plugins& plugins, OfflineRuntime& offline) {
  plugins.add("VelmorContent", "fetchManifest", [&offline](PageCall call) -> Task<Json> {
    const auto manifest = co_await offline.fetchManifest(serviceResource(call.options), call.account);
    co_return co_await onWorker([manifest] { return encodeJSONObject(*manifest); });
  });
  plugins.add("VelmorContent", "resolveAsset", [&offline](PageCall call) -> Task<Json> {
    auto resource = serviceResource(call.options);
    auto assetId = DesktopPolicy::requiredString("assetId", call.options);
    co_return {{"url", co_await offline.resolveAsset(std::move(resource), std::move(assetId), call.account)}};
  });
}

void addArtifactsPlugin(Plugins& plugins, NativeArtifactsRuntime& artifacts) {
  plugins.add("VelmorArtifacts", "prime", [&artifacts](PageCall call) -> Task<Json> {
    co_return co_await artifacts.prime(DesktopPolicy::requiredString("path", call.options), call.account);
  });
  plugins.add("VelmorArtifacts", "resolve", [&artifacts](PageCall call) -> Task<Json> {
    auto url = DesktopPolicy::requiredString("url", call.options);
    co_return {{"url", co_await artifacts.resolve(std::move(url), call.account)}};
  });
}

void addFilesPlugin(Plugins& plugins, ContentServices& content, const PageHost& host) {
  plugins.add("VelmorFiles", "preview", [&content](PageCall call) -> Task<Json> {
    auto document = co_await requested(content.documents, call, false);
    co_await content.files.preview(std::move(document), call.account);
    co_return Json::object();
  });
  plugins.add("VelmorFiles", "share", [&content, &host](PageCall call) -> Task<Json> {
    auto document = co_await requested(content.documents, call, true);
    co_await content.files.save(std::move(document), host.window(), call.account);
    co_return Json::object();
  });
}

}  // namespace velmor
