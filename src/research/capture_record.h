#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "core/json.h"
#include "vault/content_manifest.h"
#include "vault/mobile_account_coordinator.h"

/// How research is kept in the vault; FORMAT.md describes it. No state; any thread.
namespace velmor::captures {

inline constexpr auto kKind = "automationCapture";
/// Keeps a capture saved until the person removes it.
inline constexpr auto kReference = "manual:scc";

/// The id and the role of the asset that every capture has.
inline constexpr auto kDocument = "capture";
inline constexpr auto kPdfRole = "pdf";

inline constexpr auto kFindingsSurface = "sccCaptureV2";
/// Of what a search by hand has listed.
inline constexpr auto kResultsSurface = "sccResults";
/// Of a citation by which the site has no judgement.
inline constexpr auto kNotFoundSurface = "sccNotFound";
/// Of the records that runs keep about themselves, now and earlier.
inline constexpr auto kRunSurface = "sccJobV2";
inline constexpr auto kEarlierRunSurface = "jobCheckpoint";

inline constexpr std::size_t kLongestDocument = 16'777'216;

/// What the vault finds the findings of a run by.
ContentResource findingsOf(const std::string& runID);

/// The asset for a file that is to be saved. Reads the file: call it on a worker. Fails as
/// `UpdateCrypto::sha256`.
ContentAsset assetFor(const std::filesystem::path& file, const std::string& id, const std::string& role,
                      const std::string& mimeType, const std::string& name);

/// The revision of findings, which changes with any byte of an asset.
std::string revisionOf(const std::vector<ContentAsset>& assets);

struct Description {
  std::string id, title;
  std::optional<std::string> surface;
  std::string revision;
};
/// A manifest that the vault accepts as complete.
ContentManifest manifestOf(const OfflineAccount& account, const Description& capture,
                           std::vector<ContentAsset> assets);

/// The elements of `document["sources"]`. Throws `OfflineError::corrupted` unless all of them are objects.
Json::array_t& sourcesOf(Json& document);

/// Links the PDFs of the earlier revision to the new sources, and gives those to keep. A source that is no
/// longer among the findings stays for the sake of its PDF, without paragraphs. The PDF of `replaced` makes
/// way for a new one. Throws `OfflineError::corrupted` when the earlier revision contradicts itself.
std::vector<ContentAsset> keepPdfs(Json::array_t& sources, const Json::array_t& earlierSources,
                                   const std::vector<ContentAsset>& earlierAssets,
                                   const std::optional<std::string>& replaced);

}  // namespace velmor::captures
