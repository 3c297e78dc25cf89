#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "content/asset_opener.h"
#include "content/content_urls.h"
#include "content/native_artifacts_runtime.h"
#include "core/bytes.h"
#include "core/clock.h"
#include "core/task.h"
#include "platform/http.h"

namespace velmor {

/// A document in clear, on its way to a person.
struct Document {
  std::shared_ptr<const Bytes> bytes;
  std::string mimeType;
  std::string fileName;
};

/// Gets documents from wherever they are and checks them. `name` is the one suggested for the file; without
/// it the document's own counts. All that is fetched belongs to the account and ends with it.
class Documents {
 public:
  using Name = std::optional<std::string>;

  struct Collaborators {
    HttpClient& http;
    const MobileAccountCoordinator& accounts;
    NativeArtifactsRuntime& artifacts;
    const ContentURLRegistry& urls;
    const AssetOpener& assets;
    std::filesystem::path transitFolder;
    Clock& clock;
  };

  explicit Documents(Collaborators with) : with_(std::move(with)) {}

  /// One that the page sends along.
  Task<Document> sent(std::string base64, std::string mimeType, Name name) const;
  /// One behind an address of `ContentURLRegistry`, or behind a link to a content host of the service.
  Task<Document> stored(std::string url, Name name, OfflineAccount account) const;
  /// The same, or one behind a presigned link of `DesktopConversionExport`.
  Task<Document> storedOrExported(std::string url, Name name, OfflineAccount account) const;

 private:
  Task<Document> fetchStored(std::string url, Name name, OfflineAccount account) const;

  Collaborators with_;
};

}  // namespace velmor
