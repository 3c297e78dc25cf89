/*
 * Decides whether a manifest can be accepted and throws at the first broken rule. The resource's
 * identity comes first, then the manifest's version, owner, revision and status, then the assets
 * one by one. With requireReady the assets are at last counted against the numbers that the
 * resource states, which by then are known to be present.
 */
#include <algorithm>
#include <array>
#include <ranges>
#include <set>
#include <string_view>

#include "core/offline_error.h"
#include "core/text.h"
#include "vault/content_manifest.h"

namespace velmor {
namespace {

using namespace std::string_view_literals;

constexpr std::int64_t kLargestAsset = 21'474'836'480;  // 20 GiB

constexpr std::array kKinds = {
    "automationCapture"sv, "caseDocument"sv,   "workspaceDocument"sv, "judgment"sv,
    "conversation"sv,      "researchAnswer"sv, "documentSearch"sv,    "statuteSection"sv,
    "bookmarks"sv,         "caseIndex"sv,      "workspaceIndex"sv,    "courtMatter"sv,
};
constexpr std::array kCourtTypes = {"court_case"sv, "consumer_forum"sv, "rera"sv, "tribunal"sv};

template <class List>
bool contains(const List& list, std::string_view text) {
  return std::ranges::find(list, text) != std::ranges::end(list);
}

void require(bool holds, const char* detail) {
  if (!holds) throw OfflineError::invalidManifest(detail);
}

bool hasNul(std::string_view text) { return text.find('\0') != text.npos; }

// Splits and drops empty pieces, so "a;;b" gives "a" and "b". The pieces point into the text,
// which must outlive them.
std::vector<std::string_view> filledPieces(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (const auto piece : std::views::split(text, separator)) {
    if (!piece.empty()) pieces.emplace_back(piece.begin(), piece.end());
  }
  return pieces;
}

// Takes a listed court type, one colon and a plain name: "tribunal:12" passes, while "tribunal:",
// "tribunal:1/2" and "tribunal:1:2" fail. Control characters are refused in the whole id.
bool isCourtMatter(std::string_view id) {
  const auto colon = id.find(':');
  if (colon == id.npos || !contains(kCourtTypes, id.substr(0, colon))) return false;
  const auto matter = id.substr(colon + 1);
  return !matter.empty() && matter.find_first_of(":/\\") == matter.npos &&
         std::ranges::none_of(id, [](unsigned char c) { return c < 0x20; });
}

bool isMimeType(std::string_view text) {
  const bool printable = std::ranges::all_of(text, [](unsigned char c) { return c >= 0x20 && c <= 0x7E; });
  if (!printable || text.size() > 256) return false;
  const auto pieces = filledPieces(text, ';');
  // Parameters after the first semicolon are not looked into: "text/html; charset=utf-8" is judged
  // by "text/html", which has two pieces. "text/" has one and fails.
  return !pieces.empty() && filledPieces(pieces.front(), '/').size() == 2;
}

bool isDigest(std::string_view text) {
  return text.size() == 64 && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

// The one header that an asset may bring along. A line break in its value could start another
// header, so it is refused.
bool isIfMatch(const std::pair<const std::string, std::string>& header) {
  return asciiLowerCased(header.first) == "if-match" && !isLongerThan(header.second, 4096) &&
         header.second.find_first_of("\r\n") == std::string::npos;
}

void validateAsset(const ContentAsset& asset) {
  const bool valid =
      !asset.id.empty() && !isLongerThan(asset.id, 2048) && !hasNul(asset.id) && !asset.role.empty() &&
      isMimeType(asset.mimeType) && asset.sizeBytes >= 0 && asset.sizeBytes <= kLargestAsset &&
      asset.url.has_value() != asset.inlineBase64.has_value() && (!asset.sha256 || isDigest(*asset.sha256));
  if (!valid) throw OfflineError::invalidAsset(asset.id);
  if (asset.httpHeaders && !std::ranges::all_of(*asset.httpHeaders, isIfMatch)) {
    throw OfflineError::invalidAsset("disallowed HTTP headers");
  }
}

/// Either no asset of the role tells its position, or those that do are numbered 1 to `count`.
bool positionsMatch(const std::vector<ContentAsset>& assets, std::string_view role, std::int64_t count) {
  std::vector<std::int64_t> positions;
  for (const ContentAsset& asset : assets) {
    if (asset.role == role && asset.pageNumber) positions.push_back(*asset.pageNumber);
  }
  if (positions.empty()) return true;
  std::ranges::sort(positions);
  // For a count of 3, the positions 3, 1, 2 pass once sorted. 1, 2, 2 fails for the duplicate, and
  // 1, 2 fails for its length, as when one page has no number while the others do.
  return std::ranges::equal(positions, std::views::iota(std::int64_t{1}, count + 1));
}

void requireComplete(const ContentManifest& manifest) {
  require(!manifest.nextCursor, "pagination is incomplete");
  std::map<std::string, std::int64_t> counts;
  for (const ContentAsset& asset : manifest.assets) ++counts[asset.role];
  // The maps must agree in roles and numbers, so an asset of an unannounced role fails just as a
  // missing one does.
  require(counts == manifest.resource.requiredArtifactCounts, "artifact counts do not match");
  for (const std::string role : {"page", "segment"}) {
    const auto count = counts.find(role);
    if (count != counts.end() && !positionsMatch(manifest.assets, role, count->second)) {
      throw OfflineError::invalidManifest("missing or duplicate " + role + " positions");
    }
  }
}

}  // namespace

void ContentResource::validate() const {
  const bool identified = contains(kKinds, kind) && !id.empty() && !isLongerThan(id, 1024) && !hasNul(id) &&
                          !hasNul(workspaceId.value_or("")) && !hasNul(caseId.value_or(""));
  require(identified, "resource identity");
  require(!orderCoverage || orderCoverage == "all" || orderCoverage == "latest5", "order coverage");
  require(kind != "courtMatter" || isCourtMatter(id), "court matter identity");
  // Either context is enough; an empty one counts as absent.
  require(kind != "documentSearch" || !workspaceId.value_or("").empty() || !caseId.value_or("").empty(),
          "document searches require a case or workspace context");
}

void ContentManifest::validate(const std::string& forOwner, bool requireReady) const {
  constexpr auto kIncomplete = "owner, revision, readiness or expected artifacts";
  constexpr std::array kStates = {"ready"sv, "processing"sv, "failed"sv};

  resource.validate();
  const std::string revision = resource.revision.value_or("");
  const auto& required = resource.requiredArtifactCounts;
  require(version == 1 && ownerId == forOwner && !revision.empty() && !isLongerThan(revision, 1024),
          kIncomplete);
  // An absent status becomes an empty text, which is not among the states.
  require(contains(kStates, resource.processingStatus.value_or("")), kIncomplete);
  require(required && std::ranges::all_of(*required, [](const auto& row) { return row.second >= 0; }),
          kIncomplete);
  // Without requireReady a resource that is still processing, or has no assets yet, passes.
  require(!requireReady || (resource.processingStatus == "ready" && !assets.empty()), kIncomplete);

  // Holds views of the ids in the manifest, which does not change during the loop.
  std::set<std::string_view> seen;
  for (const ContentAsset& asset : assets) {
    // Ids must differ because fileKey derives the file name from the id alone: two assets with one
    // id would share a sealed file.
    if (!seen.insert(asset.id).second) throw OfflineError::invalidAsset(asset.id);
    validateAsset(asset);
  }
  if (requireReady) requireComplete(*this);
}

}  // namespace velmor
