#pragma once

#include <exception>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "core/offline_error.h"
#include "core/task.h"
#include "platform/bounded_download.h"
#include "platform/request_with_token.h"
#include "platform/transit_file.h"
#include "vault/content_manifest.h"
#include "vault/mobile_account_coordinator.h"
#include "vault/offline_index.h"

namespace velmor {

/// A refusal that says nothing of the content, so that the same request may succeed later: the session or a
/// link has expired, or the server is away, too busy or at fault for a while.
class PassingRefusal : public OfflineError {
 public:
  PassingRefusal(const OfflineError& refusal, int status) : OfflineError(refusal), status_(status) {}
  int status() const { return status_; }

 private:
  int status_;
};

/// The storage host no longer takes the link. A new manifest has another.
class ExpiredLink : public PassingRefusal {
 public:
  explicit ExpiredLink(int status)
      : PassingRefusal(OfflineError::invalidAsset("Download link expired. Retry to renew it."), status) {}
  static bool is(const std::exception_ptr& failure);
};

/// The service's content API, and the storage hosts to which it leads.
///
/// Each call belongs to the account it is given: when that is no longer the current one, the call is broken
/// off and fails with `OfflineError::accountChanged`. Besides `OfflineError`, the failures of reading the
/// session and of the network come through.
class ContentHTTP {
 public:
  struct Collaborators {
    ContentDownloadTransport& transport;
    const MobileAccountCoordinator& accounts;
    /// Asked anew for every request.
    TokenSource idToken;
    std::filesystem::path transitFolder;
  };

  explicit ContentHTTP(Collaborators with) : with_(std::move(with)) {}

  /// All pages of the resource's manifest as one, checked to be whole and the owner's.
  Task<std::shared_ptr<const ContentManifest>> fetchManifest(ContentResource resource,
                                                             OfflineAccount account);

  /// All pages of what the service offers for offline use: with the scope "case" in one case, with
  /// "subscriptions" in everything that the account follows. Its resources are checked.
  Task<std::shared_ptr<const OfflineCatalog>> fetchCatalog(std::string scope,
                                                           std::optional<std::string> caseId,
                                                           std::optional<std::string> workspaceId,
                                                           OfflineAccount account);

  /// A file with exactly the asset's bytes. Their digest is not compared. What somebody else says in its
  /// place counts as no answer.
  Task<TransitFile> downloadAsset(ContentAsset asset, OfflineAccount account,
                                  ContentDownloadTransport::Progress progress = {});

 private:
  /// Asks for one page after another and joins them.
  template <class Pages>
  Task<typename Pages::Whole> fetchPages(std::string path, Json request, Pages pages, OfflineAccount account);
  Task<Download> post(std::string path, Json body, std::uint64_t maximumBytes, OfflineAccount account);
  Task<TransitFile> fetchAsset(ContentAsset asset, OfflineAccount account,
                               ContentDownloadTransport::Progress progress);

  Collaborators with_;
};

}  // namespace velmor
