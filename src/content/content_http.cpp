#include "content/content_http.h"

#include <utility>

#include "content/catalog_pages.h"
#include "content/manifest_pages.h"
#include "core/offline_error.h"
#include "core/record_json.h"
#include "core/text.h"
#include "core/worker.h"
#include "platform/answer_origin.h"
#include "platform/content_configuration.h"
#include "platform/crypto.h"
#include "platform/http_failure.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestInlineText = 6'291'456;
constexpr std::size_t kLargestInlineAsset = 4'194'304;

/// Also a proxy that wants a password, a line that is too slow, and a file that has changed since its list
/// was made.
bool mayPass(int status) {
  return saysAway(status) || status == 407 || status == 408 || status == 412 || status == 425;
}

bool refusesAccount(int status) { return status == 401 || status == 403; }

void requireAnswer(const HttpResponse& response, const std::string& source) {
  if (isFromFirewall(response)) {
    throw PassingRefusal(OfflineError::invalidManifest(source + " can't be asked now"), response.status);
  }
  ensureFromService(response);
  const int status = response.status;
  if (status == 200) return;
  const auto refusal = refusesAccount(status)
                           ? OfflineError::unauthorized()
                           : OfflineError::invalidManifest(source + " returned " + std::to_string(status));
  if (mayPass(status) || status == 401) throw PassingRefusal(refusal, status);
  throw refusal;
}

/// Whether it may be the asset's file, if not a whole one. Storage hosts often know no types.
bool isOfType(const HttpResponse& response, const ContentAsset& asset) {
  const auto type = response.mimeType();
  const auto expected = trimmed(asset.mimeType.substr(0, asset.mimeType.find(';')));
  return type == asciiLowerCased(expected) || type.ends_with("/octet-stream");
}

/// A link ends at its time, or sooner with the credentials of whoever signed it. Of the latter stores tell
/// with a status that otherwise means that no attempt will succeed.
bool saysExpired(const HttpResponse& response) {
  return refusesAccount(response.status) ||
         (response.status == 400 && textOf(response.body).find("ExpiredToken") != std::string_view::npos);
}

/// Why the answer is not the asset's file.
[[noreturn]] void refuse(const HttpResponse& response, const ContentAsset& asset) {
  const int status = response.status;
  if (saysExpired(response)) throw ExpiredLink(status);
  if (mayPass(status)) {
    throw PassingRefusal(OfflineError::invalidAsset("storage returned " + std::to_string(status)), status);
  }
  if (isFromSomebodyElse(response) || (status == 200 && !isOfType(response, asset))) {
    throw HttpFailure(HttpFailure::Kind::connection);
  }
  throw OfflineError::invalidAsset(asset.id);
}

Json manifestRequest(const ContentResource& resource) {
  Json body = {{"version", 1}, {"resource", encodeJSONObject(resource)}};
  if (resource.orderCoverage) body["orderCoverage"] = *resource.orderCoverage;
  return body;
}

Json catalogRequest(std::string scope, const std::optional<std::string>& caseId,
                    const std::optional<std::string>& workspaceId) {
  Json body = {{"scope", std::move(scope)}};
  if (caseId) body["caseId"] = *caseId;
  if (caseId && workspaceId) body["workspaceId"] = *workspaceId;
  return body;
}

/// Writes the body that came with the manifest.
TransitFile inlineFile(const ContentAsset& asset, const std::filesystem::path& folder) {
  const auto bytes =
      asset.inlineBase64->size() <= kLongestInlineText ? fromBase64(*asset.inlineBase64) : std::nullopt;
  if (!bytes || bytes->size() > kLargestInlineAsset ||
      static_cast<std::int64_t>(bytes->size()) != asset.sizeBytes) {
    throw OfflineError::invalidAsset(asset.id);
  }
  return TransitFile(folder, "velmor-inline-", *bytes);
}

HttpRequest assetRequest(const ContentAsset& asset) {
  if (!asset.url) throw OfflineError::invalidAsset(asset.id);
  HttpRequest request{.url = ContentHTTPConfiguration::load().approvedAssetURL(*asset.url).text()};
  for (const auto& [name, value] : asset.httpHeaders.value_or(std::map<std::string, std::string>())) {
    if (asciiLowerCased(name) != "if-match" || value.find_first_of("\r\n") != std::string::npos) {
      throw OfflineError::invalidAsset("The manifest requested a disallowed HTTP header.");
    }
    request.headers.emplace_back("If-Match", value);
  }
  return request;
}

}  // namespace

bool ExpiredLink::is(const std::exception_ptr& failure) {
  try {
    if (failure) std::rethrow_exception(failure);
  } catch (const ExpiredLink&) {
    return true;
  } catch (...) {
    return false;
  }
  return false;
}

Task<std::shared_ptr<const ContentManifest>> ContentHTTP::fetchManifest(ContentResource resource,
                                                                        OfflineAccount account) {
  resource.validate();
  ManifestPages pages(resource, account.ownerId);
  co_return co_await whileCurrent(
      with_.accounts, account,
      fetchPages("/mobile/v1/content-manifests", manifestRequest(resource), std::move(pages), account));
}

Task<std::shared_ptr<const OfflineCatalog>> ContentHTTP::fetchCatalog(std::string scope,
                                                                      std::optional<std::string> caseId,
                                                                      std::optional<std::string> workspaceId,
                                                                      OfflineAccount account) {
  co_return co_await whileCurrent(
      with_.accounts, account,
      fetchPages("/mobile/v1/offline-catalog", catalogRequest(std::move(scope), caseId, workspaceId),
                 CatalogPages(), account));
}

template <class Pages>
Task<typename Pages::Whole> ContentHTTP::fetchPages(std::string path, Json request, Pages pages,
                                                    OfflineAccount account) {
  const auto all = std::make_shared<Pages>(std::move(pages));
  std::optional<std::string> cursor;
  do {
    if (cursor) request["cursor"] = *cursor;
    const auto page = co_await post(path, request, Pages::kLargestPage, account);
    requireAnswer(page.response, Pages::kSource);
    cursor = co_await onWorker([all, file = page.file] { return all->add(file.path()); });
  } while (cursor);
  co_return co_await onWorker([all] { return all->joined(); });
}

/// Gives an answer of any status.
Task<Download> ContentHTTP::post(std::string path, Json body, std::uint64_t maximumBytes,
                                 OfflineAccount account) {
  HttpRequest request{.method = "POST",
                      .url = ContentHTTPConfiguration::load().apiAddress(path),
                      .headers = {{"Content-Type", "application/json"}},
                      .body = bytesOf(body.dump())};
  co_return co_await sendWithToken<Download>(
      std::move(request), with_.idToken, [&](HttpRequest signedIn) -> Task<Download> {
        with_.accounts.ensureCurrent(account);
        co_return co_await with_.transport.download(std::move(signedIn), maximumBytes);
      });
}

Task<TransitFile> ContentHTTP::downloadAsset(ContentAsset asset, OfflineAccount account,
                                             ContentDownloadTransport::Progress progress) {
  co_return co_await whileCurrent(with_.accounts, account,
                                  fetchAsset(std::move(asset), account, std::move(progress)));
}

Task<TransitFile> ContentHTTP::fetchAsset(ContentAsset asset, OfflineAccount account,
                                          ContentDownloadTransport::Progress progress) {
  if (asset.inlineBase64) {
    co_return co_await onWorker([asset, folder = with_.transitFolder] { return inlineFile(asset, folder); });
  }
  const auto request = assetRequest(asset);
  with_.accounts.ensureCurrent(account);
  const auto size = static_cast<std::uint64_t>(asset.sizeBytes);
  try {
    const auto [file, response] = co_await with_.transport.download(request, size, std::move(progress));
    // Whatever its type says.
    if (response.status == 200 && std::filesystem::file_size(file.path()) == size) co_return file;
    refuse(response, asset);
  } catch (const TooLongAnswer& answer) {
    // Refusals and the pages of others can be longer than the file.
    refuse(answer.head(), asset);
  }
}

}  // namespace velmor
