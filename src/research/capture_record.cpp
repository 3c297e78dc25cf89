/*
 * Builds what the vault stores for a capture, and carries PDFs over from one revision to the next.
 * Files become assets with size and hash, the hashes together give a revision, and a manifest
 * joins the assets with the description of the capture. When findings are replaced, `keepPdfs`
 * changes the new list of sources in place and returns the PDF assets that remain. Records that
 * contradict themselves end in `OfflineError::corrupted`.
 */
#include "research/capture_record.h"

#include <algorithm>
#include <utility>

#include "content/native_artifact_policy.h"
#include "content/share_file_policy.h"
#include "core/build_settings.h"
#include "core/offline_error.h"
#include "core/text.h"
#include "updates/update_crypto.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestTitle = 240;

const std::string& siteRoot() {
  static const std::string root = "https://" + std::string(build::kResearchHost) + "/";
  return root;
}

void require(bool holds) {
  if (!holds) throw OfflineError::corrupted();
}

/// The first source whose text under the key is this one.
template <class Sources>
auto* sourceWith(Sources& sources, const char* key, const std::string& text) {
  // A source without the key gives no text and so does not match, not even an empty `text`.
  const auto found =
      std::ranges::find_if(sources, [&](const Json& source) { return optionalText(source, key) == text; });
  return found == sources.end() ? nullptr : &*found;
}

}  // namespace

ContentResource captures::findingsOf(const std::string& runID) { return {.kind = kKind, .id = runID}; }

ContentAsset captures::assetFor(const std::filesystem::path& file, const std::string& id,
                                const std::string& role, const std::string& mimeType,
                                const std::string& name) {
  // The limit for documents applies to whatever role the file has.
  const auto digest = UpdateCrypto::sha256(file, NativeArtifactPolicy::kMaximumDocumentBytes);
  return {.id = id,
          .role = role,
          .url = siteRoot(),
          .mimeType = mimeType,
          .sizeBytes = static_cast<std::int64_t>(std::filesystem::file_size(file)),
          .sha256 = hex(digest),
          .filename = ShareFilePolicy::fileName(name, mimeType)};
}

// Hashes one line per asset, such as "capture:ab12" and then "p1:cd34". The order counts: the same
// assets listed the other way round give another revision.
std::string captures::revisionOf(const std::vector<ContentAsset>& assets) {
  std::string lines;
  for (const auto& asset : assets) {
    if (!lines.empty()) lines += '\n';
    lines += asset.id + ":" + asset.sha256.value_or("");
  }
  return sha256Hex(lines);
}

ContentManifest captures::manifestOf(const OfflineAccount& account, const Description& capture,
                                     std::vector<ContentAsset> assets) {
  std::map<std::string, std::int64_t> counts;
  // The required counts are taken from the assets themselves, so they agree: one document and two
  // PDFs give capture 1 and pdf 2.
  for (const auto& asset : assets) ++counts[asset.role];
  return {.ownerId = account.ownerId,
          .resource = {.kind = kKind,
                       .id = capture.id,
                       .title = std::string(firstCharacters(capture.title, kLongestTitle)),
                       .revision = capture.revision,
                       .processingStatus = "ready",
                       .requiredArtifactCounts = std::move(counts),
                       .surface = capture.surface},
          .assets = std::move(assets)};
}

Json::array_t& captures::sourcesOf(Json& document) {
  const auto found = document.find("sources");
  // Checked here once, so that callers can look up keys in the elements. The reference that is
  // returned points into `document`.
  require(found != document.end() && found->is_array() && std::ranges::all_of(*found, &Json::is_object));
  return found->get_ref<Json::array_t&>();
}

std::vector<ContentAsset> captures::keepPdfs(Json::array_t& sources, const Json::array_t& earlierSources,
                                             const std::vector<ContentAsset>& earlierAssets,
                                             const std::optional<std::string>& replaced) {
  std::vector<ContentAsset> kept;
  for (const auto& asset : earlierAssets) {
    if (asset.role != kPdfRole) continue;
    require(asset.mimeType == ShareFilePolicy::kPdf &&
            std::cmp_less_equal(asset.sizeBytes, NativeArtifactPolicy::kMaximumDocumentBytes));
    const Json* earlier = sourceWith(earlierSources, "pdfAsset", asset.id);
    const auto id = earlier ? optionalText(*earlier, "id") : std::nullopt;
    // Fails if no earlier source links to this PDF, or if that source has no id. `earlier` and
    // `id` can be used without a check from here on.
    require(id.has_value());
    // `id` has a value here, so an empty `replaced` equals none of them and all PDFs stay.
    if (id == replaced) continue;

    kept.push_back(asset);
    if (Json* source = sourceWith(sources, "id", *id)) {
      (*source)["pdfAsset"] = asset.id;
      // Erased first, because the kind must describe the earlier PDF: if the earlier source had
      // none, one in the new source must not remain.
      source->erase("pdfKind");
      if (earlier->contains("pdfKind")) (*source)["pdfKind"] = earlier->at("pdfKind");
    } else {
      // The case is no longer among the findings. Its earlier record is copied to hold the link to
      // the PDF, and its paragraphs are emptied.
      sources.push_back(*earlier);
      sources.back()["paragraphs"] = Json::array();
    }
  }
  return kept;
}

}  // namespace velmor
