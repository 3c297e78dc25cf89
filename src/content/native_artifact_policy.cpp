/*
 * Decides by fixed lists which viewer paths and artifact links may be requested, how many bytes a
 * download may have and under which key an artifact is known. `viewerURL` turns a path into an
 * address at the API and admits only listed roots and route shapes. `artifactURL` does the reverse
 * for hosts: it wants a subdomain of the service that is not the API's. `downloadLimit` and
 * `artifactKey` then work on a link that has been accepted.
 */
#include "content/native_artifact_policy.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>
#include <vector>

#include "content/path_segments.h"
#include "core/build_settings.h"
#include "core/decimal_number.h"
#include "core/offline_error.h"
#include "core/text.h"

namespace velmor {
namespace {

using namespace std::string_view_literals;
using Segments = std::vector<std::string>;

constexpr std::size_t kLongestPath = 8192;

constexpr std::array kViewerRoots = {"documents"sv, "workspaces"sv, "judgements"sv,  "judgments"sv,
                                     "statutes"sv,  "library"sv,    "courtscases"sv, "courtcases"sv};
// One of these anywhere in the path is enough to refuse it, even if the rest is a viewer route.
constexpr std::array kBlockedSegments = {"."sv,      ".."sv,     "auth"sv,  "oauth"sv,  "events"sv,
                                         "stream"sv, "tokens"sv, "token"sv, "signin"sv, "signout"sv};
constexpr std::array kViewerLeaves = {"summary"sv, "preview"sv,  "previewpage"sv,
                                      "view"sv,    "metadata"sv, "refresh-cookie"sv};
constexpr std::array kForums = {"consumer-forums"sv, "rera"sv, "tribunals"sv};
constexpr std::array kCredentialParameters = {"token"sv, "access_token"sv, "id_token"sv, "authorization"sv,
                                              "refresh_token"sv};
constexpr std::array kSigningParameters = {"expires"sv, "signature"sv, "key-pair-id"sv};

// Compares exactly, so callers lowercase parameter names before they ask.
template <class List>
bool contains(const List& list, std::string_view text) {
  return std::ranges::find(list, text) != std::ranges::end(list);
}

void require(bool holds, const char* detail) {
  if (!holds) throw OfflineError::invalidAsset(detail);
}

/// Whether something that can be viewed lies there.
bool isViewerRoute(const Segments& path) {
  // Reads `path.back()` and so needs a path that is not empty; the caller checks for three
  // segments first. As examples, `/documents/42/pages/7` is a page, `/courtscases/api/cases/17` a
  // case, and `/courtscases/bff/rera/cases/17/orders` case data. `/documents/pages/7` fails, as a
  // page needs four segments.
  const auto count = path.size();
  const bool isPage = count >= 4 && path[count - 2] == "pages" && decimalNumber(path.back());
  const bool isCase = count == 4 && path[0] == "courtscases" && path[1] == "api" && path[2] == "cases";
  const bool isCaseData = (count == 5 || (count == 6 && path[5] == "orders")) && path[0] == "courtscases" &&
                          path[1] == "bff" && contains(kForums, path[2]) && path[3] == "cases";
  return isPage || isCase || isCaseData || contains(kViewerLeaves, path.back());
}

}  // namespace

// The base class is initialized first, so the message is read from `body` before `body_` takes it
// over.
NativeArtifactHTTPError::NativeArtifactHTTPError(int status, Json body)
    : Failure(optionalText(body, "message")
                  .value_or("The viewer request failed (" + std::to_string(status) + ")."),
              "status " + std::to_string(status)),
      status_(status),
      body_(std::move(body)) {}

Url NativeArtifactPolicy::viewerURL(const std::string& path, const ContentHTTPConfiguration& configuration) {
  // Two slashes at the front could be read as the start of a host name. The limit counts
  // characters, and the byte count merely spares counting them: 5,000 characters of two bytes each
  // are 10,000 bytes and still pass.
  const bool isPath = path.starts_with('/') && !path.starts_with("//") &&
                      (path.size() <= kLongestPath || characterCount(path) <= kLongestPath);
  const auto url = isPath ? Url::parse(configuration.apiAddress(path)) : std::nullopt;
  require(url && !url->fragment(), "Invalid viewer endpoint.");

  const auto segments = pathSegments(*url);
  // The order matters: the size test guards `front()` and the indexing in `isViewerRoute`.
  const bool isAllowed =
      segments.size() >= 3 && contains(kViewerRoots, segments.front()) &&
      std::ranges::none_of(segments,
                           [](const auto& segment) { return contains(kBlockedSegments, segment); }) &&
      isViewerRoute(segments);
  require(isAllowed, "Only viewer GET endpoints can prime artifact access.");
  const auto items = url->queryItems();
  // Names are compared in lower case, so `Access_Token` is refused like `access_token`. The value
  // plays no part.
  const bool hasCredential = std::ranges::any_of(items, [](const QueryItem& item) {
    return contains(kCredentialParameters, asciiLowerCased(item.name));
  });
  require(!hasCredential, "Credential parameters are not permitted.");
  return *url;
}

Url NativeArtifactPolicy::artifactURL(const std::string& link,
                                      const ContentHTTPConfiguration& configuration) {
  const auto url = configuration.approvedAssetURL(link);
  const auto host = asciiLowerCased(*url.host());
  const auto path = asciiLowerCased(url.path().value_or(".js"));  // One that cannot be read could be any.
  // The dot before the domain demands a true subdomain: neither the bare domain nor a longer name
  // with the same ending passes.
  const bool isContent = host.ends_with("." + std::string(build::kServiceDomain)) &&
                         host != asciiLowerCased(*configuration.apiOriginURL().host()) &&
                         !path.ends_with(".svg") && !path.ends_with(".html") && !path.ends_with(".js");
  require(isContent, "Only Velmor.Law JSON, image and PDF CDN artifacts are permitted.");
  return url;
}

// Goes by the path's ending alone: `.json` gets 4,194,304 bytes, everything else, images included,
// the document limit.
std::uint64_t NativeArtifactPolicy::downloadLimit(const Url& artifact) {
  const bool isJson = asciiLowerCased(artifact.path().value_or("")).ends_with(".json");
  return isJson ? kMaximumJSONBytes : kMaximumDocumentBytes;
}

// Drops the signing parameters and keeps the others, so `a.pdf?Expires=1&v=2&Signature=x` becomes
// `a.pdf?v=2`. Without this, each newly signed link would count as another artifact.
std::string NativeArtifactPolicy::artifactKey(const Url& artifact) {
  auto items = artifact.queryItems();
  std::erase_if(
      items, [](const QueryItem& item) { return contains(kSigningParameters, asciiLowerCased(item.name)); });
  // Without a `?`, `find` gives `npos` and `substr` keeps the whole text.
  const auto address = artifact.text().substr(0, artifact.text().find('?'));
  return items.empty() ? address : address + "?" + queryText(items);
}

}  // namespace velmor
