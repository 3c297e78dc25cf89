#pragma once

#include "content/asset_cache.h"
#include "content/asset_opener.h"
#include "content/content_http.h"
#include "content/content_urls.h"
#include "content/desktop_files.h"
#include "content/documents.h"
#include "content/native_artifacts_runtime.h"
#include "core/notifications.h"
#include "core/turns.h"
#include "desktop/page_view.h"
#include "platform/bounded_download.h"

namespace velmor {

/// What brings the service's documents to the page and to the person, built in order. All of it lets go of an
/// account that has ended.
struct ContentServices {
  struct Needs {
    HttpClient& http;
    HttpRoute route;
    Isolated<OfflineVault>& vault;
    const MobileAccountCoordinator& accounts;
    TokenSource idToken;
    std::filesystem::path transitFolder;
    std::function<bool(const std::string& url)> openOutside;
    std::function<void(const std::string& url, const OfflineAccount&)> openResearch;
    Clock& clock;
  };
  explicit ContentServices(const Needs& needs);
  ContentServices(const ContentServices&) = delete;

  /// Answers the page's request for an address that `urls` gave. The page is never told why one is refused,
  /// and has the whole content only if the answer ends without a failure.
  void serve(const SchemeRequest& request);

  BoundedDownloadTransport transport;
  ContentHTTP http;
  AssetOpener assets;
  AssetCache cache;
  ContentURLRegistry urls;
  NativeArtifactsRuntime artifacts;
  Documents documents;
  DesktopFiles files;

 private:
  void answer(const SchemeRequest& request, Turns::Turn turn) const;

  /// Each answer holds a file open and some megabytes, and a page can ask for a thousand pictures at once.
  Turns answers_{16};
  Observer accountChange_;
};

}  // namespace velmor
