#include "content/content_get_cache.h"

#include <algorithm>
#include <string_view>

#include "content/path_segments.h"
#include "core/offline_error.h"
#include "core/text.h"
#include "core/url.h"
#include "platform/crypto.h"

namespace velmor::ContentGETCache {
namespace {

using Words = std::initializer_list<std::string_view>;

constexpr Words kKeptBelow = {"cases", "documents", "judgements", "consolidated", "statutes"};
constexpr Words kNeverKept = {"auth",    "oauth",  "token",  "tokens",    "refresh", "signin",
                              "signout", "events", "stream", "streaming", "download"};
constexpr Words kCredentials = {"token", "credential", "signature", "download", "authorization"};
constexpr Words kKeptTypes = {"application/json", "text/plain", "text/markdown"};

bool contains(Words words, std::string_view text) { return std::ranges::find(words, text) != words.end(); }

void require(bool holds, const char* detail) {
  if (!holds) throw OfflineError::invalidAsset(detail);
}

bool isAt(const Url& url, const Url& origin) {
  constexpr int kHttps = 443;
  return url.scheme() == "https" && url.host() == origin.host() &&
         url.port().value_or(kHttps) == origin.port().value_or(kHttps) && !url.user() && !url.password() &&
         !url.fragment();
}

bool namesCredential(const QueryItem& item) {
  const std::string name = asciiLowerCased(item.name);
  return std::ranges::any_of(kCredentials, [&](auto word) { return name.find(word) != name.npos; });
}

bool isKept(std::string_view mimeType) {
  const auto pieces = split(mimeType, ';');
  const auto type = std::ranges::find_if(pieces, [](auto piece) { return !piece.empty(); });
  return type != pieces.end() && contains(kKeptTypes, asciiLowerCased(*type));
}

}  // namespace

ContentResource cacheKey(const std::string& url, const std::string& apiOrigin) {
  const auto origin = Url::parse(apiOrigin);
  const auto wanted = Url::parse(url);
  require(origin && wanted && isAt(*wanted, *origin), "This URL cannot be cached.");

  const auto path = pathSegments(*wanted);
  require(!path.empty() && contains(kKeptBelow, path.front()) &&
              std::ranges::none_of(path, [](const auto& segment) { return contains(kNeverKept, segment); }),
          "This endpoint cannot be cached.");
  require(path.front() != "documents" || (path.size() > 1 && path[1] != "workspace"),
          "An explicit workspace manifest is required.");
  require(path.front() != "cases" || path.size() > 1, "An explicit case or workspace manifest is required.");
  require(std::ranges::none_of(wanted->queryItems(), namesCredential), "Credential URLs cannot be cached.");

  return {.kind = "caseIndex",
          .id = "GET " + wanted->text(),
          .revision = "get.v1",
          .processingStatus = "ready",
          .requiredArtifactCounts = {{{"response", 1}}}};
}

ContentManifest entry(const std::string& ownerId, const ContentResource& resource, const Bytes& body,
                      const std::string& mimeType) {
  require(body.size() <= kMaximumBodyBytes && isKept(mimeType),
          "Only bounded JSON or text content can be cached.");
  return {.ownerId = ownerId,
          .resource = resource,
          .assets = {{.id = "response",
                      .role = "response",
                      .inlineBase64 = base64(body),
                      .mimeType = mimeType,
                      .sizeBytes = static_cast<std::int64_t>(body.size()),
                      .sha256 = hex(sha256(body))}}};
}

}  // namespace velmor::ContentGETCache
