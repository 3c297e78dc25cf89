#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "content/asset_cache.h"
#include "content/content_urls.h"
#include "core/clock.h"
#include "core/json.h"
#include "core/task.h"
#include "core/url.h"
#include "platform/bounded_download.h"
#include "platform/http.h"
#include "platform/request_with_token.h"

namespace velmor {

/// Fetches for the page what the service's document viewer shows. First the page asks a viewer endpoint; the
/// cookies of its answers then open the artifacts to which it links. Each account has cookies of its own.
/// Main loop only.
class NativeArtifactsRuntime {
 public:
  struct Collaborators {
    HttpRoute route;
    const MobileAccountCoordinator& accounts;
    AssetCache& cache;
    ContentURLRegistry& urls;
    TokenSource idToken;
    std::filesystem::path transitFolder;
    Clock& clock;
  };

  explicit NativeArtifactsRuntime(Collaborators with) : with_(std::move(with)) {}

  /// The object that the endpoint at this path answers. Throws `NativeArtifactHTTPError` when it refuses.
  Task<Json> prime(std::string path, OfflineAccount account);
  /// An address under which the page reads the artifact.
  Task<std::string> resolve(std::string url, OfflineAccount account);

  /// Ends the requests and forgets the cookies of an account that is no longer the current one.
  void reconcileAccount();

 private:
  using Transport = std::shared_ptr<BoundedDownloadTransport>;

  Transport transport(const OfflineAccount& account);
  Task<Json> askViewer(std::string url, OfflineAccount account);
  Task<AssetCache::Fetched> fetch(Url artifact, OfflineAccount account);

  struct Session {
    OfflineAccount account;
    Transport transport;  // With the account's cookies.
  };

  Collaborators with_;
  std::optional<Session> session_;
};

}  // namespace velmor
