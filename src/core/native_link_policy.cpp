#include "core/native_link_policy.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "core/build_settings.h"
#include "core/decimal_number.h"
#include "core/identifiers.h"
#include "core/text.h"

namespace velmor {
namespace {

using Texts = std::span<const std::string_view>;

constexpr std::string_view kSegments[] = {
    "ask",      "signin",      "signup",        "verify",          "forgot-password", "dashboard",
    "research", "drafting",    "documents",     "library",         "case-laws",       "statutes",
    "cases",    "case",        "judgements",    "profile",         "queries",         "translate",
    "offline",  "invitations", "collaborators", "manage-workspace"};
constexpr std::string_view kQueryKeys[] = {"id",
                                           "queryId",
                                           "conversationId",
                                           "researchId",
                                           "documentId",
                                           "caseId",
                                           "workspaceId",
                                           "judgementId",
                                           "tab",
                                           "page",
                                           "sectionId",
                                           "sourceId",
                                           "returnTo",
                                           "returnPath",
                                           "transactionId",
                                           "completionCode",
                                           "completionReference",
                                           "eventId",
                                           "status",
                                           "kind",
                                           "translationId"};
constexpr std::string_view kAskIdentifierKeys[] = {"case_id", "workspace_id", "conversation_id",
                                                   "focusMessageId"};
constexpr std::string_view kResearchQueryKeys[] = {"finding", "source", "passage"};

constexpr std::string_view kAsk = "/ask";
constexpr std::string_view kAskResult = "/ask/result/";
constexpr std::string_view kResearch = "/research/scc/";
constexpr std::string_view kDigest = "/india-courts/digest";
constexpr std::string_view kDigestSettings = "/india-courts/digest/settings";
constexpr std::string_view kNotificationSettings = "/notifications/settings";

constexpr std::size_t kLongestPath = 4096;
constexpr std::size_t kLongestValue = 2048;

bool contains(Texts texts, std::string_view text) { return std::ranges::find(texts, text) != texts.end(); }

bool isPlainPath(std::string_view path) {
  return path.starts_with('/') && !path.starts_with("//") &&
         path.find_first_of("\\?#") == std::string_view::npos && !containsControlCharacters(path);
}

bool isAskResultPath(std::string_view path) {
  return path.starts_with(kAskResult) && isUuid(path.substr(kAskResult.size()));
}

/// The host of an address of our own scheme counts as the first part of the path: velmorlaw://ask is /ask.
std::string appSchemePath(const Url& url) {
  if (!url.host() || url.host()->empty()) return url.encodedPath();
  return "/" + *url.host() + (url.encodedPath() == "/" ? "" : url.encodedPath());
}

bool isVersion(std::string_view text) { return decimalNumber(text).value_or(0) > 0; }

std::optional<QueryItem> filteredQueryItem(QueryItem item, std::string_view path) {
  const auto keptIf = [&](bool keep) { return keep ? std::optional(item) : std::nullopt; };
  if (!item.value || containsControlCharacters(*item.value) || characterCount(*item.value) > kLongestValue) {
    return std::nullopt;
  }
  if (path == kDigest)
    return keptIf(item.name == "date" && matches(*item.value, "[0-9]{2}-[0-9]{2}-[0-9]{4}"));
  if (path == kAsk) {
    if (contains(kAskIdentifierKeys, item.name)) return keptIf(isUuid(*item.value));
    if (item.name == "conversation_version") return keptIf(isVersion(*item.value));
    if (item.name == "source") return keptIf(*item.value == "conversation");
  }
  if (item.name == "returnTo" || item.name == "returnPath") {
    item.value = NativeLinkPolicy::normalizedPath(*item.value);
    return keptIf(item.value.has_value());
  }
  return keptIf(contains(kQueryKeys, item.name));
}

bool isResearchValue(std::string_view name, std::string_view value) {
  constexpr std::string_view kSource = "source-";
  if (name == "finding") return isUuid(value) || isSha256Hex(value);
  if (name == "source") return value.starts_with(kSource) && isSha256Hex(value.substr(kSource.size()));
  return isSha256Hex(value);
}

/// A link to a finding of a research run is refused as a whole when a part of it is wrong.
std::optional<std::string> researchPath(const std::string& path, const Url& url) {
  if (!matches(std::string_view(path).substr(kResearch.size()), "[A-Za-z0-9_-]{1,128}")) return std::nullopt;
  std::array<std::optional<std::string>, std::size(kResearchQueryKeys)> taken;
  for (const auto& item : url.queryItems()) {
    const auto key = std::ranges::find(kResearchQueryKeys, item.name);
    if (key == std::end(kResearchQueryKeys)) continue;
    auto& value = taken[key - kResearchQueryKeys];
    if (value || !item.value || !isResearchValue(item.name, *item.value)) return std::nullopt;
    value = item.value;
  }
  const auto& [finding, source, passage] = taken;
  if (!finding || (passage && !source)) return std::nullopt;
  std::vector<QueryItem> items;
  for (std::size_t i = 0; i < taken.size(); ++i) {
    if (taken[i]) items.push_back({.name = std::string(kResearchQueryKeys[i]), .value = taken[i]});
  }
  return path + "?" + queryText(items);
}

std::optional<std::string> rawPath(const Url& url) {
  const auto scheme = asciiLowerCased(url.scheme());
  if (scheme == "velmorlaw") return appSchemePath(url);
  if (scheme == "https" && url.host() && asciiLowerCased(*url.host()) == build::kServiceHost) {
    return url.encodedPath();
  }
  return std::nullopt;
}

}  // namespace

std::optional<std::string> NativeLinkPolicy::path(const Url& url) {
  if (url.user() || url.password() || url.port() || isAuthCallback(url)) return std::nullopt;
  const auto raw = rawPath(url);
  auto path = raw ? normalizedPath(*raw) : std::nullopt;
  if (!path) return std::nullopt;
  if (path->starts_with(kResearch)) return researchPath(*path, url);
  if (isAskResultPath(*path) || *path == kNotificationSettings) return path;
  std::vector<QueryItem> kept;
  for (auto& item : url.queryItems()) {
    if (auto filtered = filteredQueryItem(std::move(item), *path)) kept.push_back(*std::move(filtered));
  }
  return kept.empty() ? *path : *path + "?" + queryText(kept);
}

std::optional<std::string> NativeLinkPolicy::normalizedPath(std::string_view path) {
  if (!isPlainPath(path) || characterCount(path) > kLongestPath) return std::nullopt;
  auto decoded = percentDecoded(path);
  if (!decoded || !isPlainPath(*decoded)) return std::nullopt;
  auto segments = split(*decoded, '/');
  std::erase(segments, "");
  if (contains(segments, ".") || contains(segments, "..")) return std::nullopt;

  if (*decoded == "/") return std::string(kAsk);
  if (path == "/daily-digest") return std::string(kDigest);
  if (*decoded == "/integrations/completed" || *decoded == "/mobile/content") return decoded;
  const bool isResult = segments.size() > 1 && segments[0] == "ask" && segments[1] == "result";
  const bool accepted = isResult
                            ? isAskResultPath(path)
                            : path == kNotificationSettings || path == kDigest || path == kDigestSettings ||
                                  (!segments.empty() && contains(kSegments, segments[0]));
  return accepted ? std::optional<std::string>(path) : std::nullopt;
}

bool NativeLinkPolicy::isAuthCallback(const Url& url) {
  if (asciiLowerCased(url.scheme()) != "velmorlaw") return false;
  return appSchemePath(url) == "/callback" || isSignOutEnd(url);
}

bool NativeLinkPolicy::isSignOutEnd(const Url& url) {
  return asciiLowerCased(url.scheme()) == "velmorlaw" && appSchemePath(url) == "/signout";
}

bool NativeLinkPolicy::isConnectionEnd(const Url& url) {
  const auto path = percentDecoded(rawPath(url).value_or(""));
  return path && path->starts_with("/integrations/");
}

std::optional<std::string> NativeLinkPolicy::connection(const Url& url) {
  const auto items = url.queryItems();
  const auto item = std::ranges::find(items, "transactionId", &QueryItem::name);
  return item == items.end() ? std::nullopt : item->value;
}

}  // namespace velmor
