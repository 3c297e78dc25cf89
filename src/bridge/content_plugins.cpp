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

struct ContentPlugin {
  OfflineRuntime& offline;

  Task<Json> fetchManifest(PageCall call) {
    const auto manifest = co_await offline.fetchManifest(serviceResource(call.options), call.account);
    co_return co_await onWorker([manifest] { return encodeJSONObject(*manifest); });
  }

  Task<Json> resolveAsset(PageCall call) {
    auto resource = serviceResource(call.options);
    auto assetId = DesktopPolicy::requiredString("assetId", call.options);
    co_return {{"url", co_await offline.resolveAsset(std::move(resource), std::move(assetId), call.account)}};
  }
};

struct ArtifactsPlugin {
  NativeArtifactsRuntime& artifacts;

  Task<Json> prime(PageCall call) {
    co_return co_await artifacts.prime(DesktopPolicy::requiredString("path", call.options), call.account);
  }

  Task<Json> resolve(PageCall call) {
    auto url = DesktopPolicy::requiredString("url", call.options);
    co_return {{"url", co_await artifacts.resolve(std::move(url), call.account)}};
  }
};

struct FilesPlugin {
  ContentServices& content;
  const PageHost& host;

  /// One that the page sends along, or else one behind an address.
  Task<Document> requested(PageCall& call, bool isToBeSaved) {
    auto& options = call.options;
    const Documents& documents = content.documents;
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

  Task<Json> preview(PageCall call) {
    auto document = co_await requested(call, false);
    co_await content.files.preview(std::move(document), call.account);
    co_return Json::object();
  }

  Task<Json> share(PageCall call) {
    auto document = co_await requested(call, true);
    co_await content.files.save(std::move(document), host.window(), call.account);
    co_return Json::object();
  }
};

}  // namespace

void addContentPlugin(Plugins& plugins, OfflineRuntime& offline) {
  plugins.add(
      "VelmorContent", ContentPlugin{offline},
      {{"fetchManifest", &ContentPlugin::fetchManifest}, {"resolveAsset", &ContentPlugin::resolveAsset}});
}

void addArtifactsPlugin(Plugins& plugins, NativeArtifactsRuntime& artifacts) {
  plugins.add("VelmorArtifacts", ArtifactsPlugin{artifacts},
              {{"prime", &ArtifactsPlugin::prime}, {"resolve", &ArtifactsPlugin::resolve}});
}

void addFilesPlugin(Plugins& plugins, ContentServices& content, const PageHost& host) {
  plugins.add("VelmorFiles", FilesPlugin{content, host},
              {{"preview", &FilesPlugin::preview}, {"share", &FilesPlugin::share}});
}

}  // namespace velmor
