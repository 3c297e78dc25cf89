#include "updates/update_records.h"

#include <algorithm>
#include <set>

#include "core/identifiers.h"
#include "core/text.h"
#include "core/update_failure.h"
#include "core/update_path.h"
#include "platform/crypto.h"
#include "updates/update_limits.h"

namespace velmor {
namespace {

constexpr auto kReceipt = "velmor-native-receipt.json";
constexpr std::size_t kSignatureBytes = 384;

void require(bool holds) {
  if (!holds) throw UpdateFailure(UpdateFailure::Kind::invalidCatalog);
}

bool isWithin(std::int64_t number, std::int64_t least, std::int64_t most) {
  return number >= least && number <= most;
}

/// Gives the comparison keys of all paths.
std::set<std::string> checkFiles(const UpdateTarget& target) {
  std::set<std::string> keys;
  std::int64_t total = 0;
  for (const UpdateFile& file : target.files) {
    UpdatePath::validate(file.path);
    require(file.path != kReceipt && isSha256Hex(file.sha256) &&
            isWithin(file.sizeBytes, 0, UpdateLimits::kMaximumFileBytes));
    require(keys.insert(UpdatePath::comparisonKey(file.path)).second);
    total += file.sizeBytes;
  }
  require(total == target.expandedBytes);
  return keys;
}

void checkFolders(const UpdateTarget& target, const std::set<std::string>& keys) {
  for (const UpdateFile& file : target.files) {
    for (auto end = file.path.find('/'); end != std::string::npos; end = file.path.find('/', end + 1)) {
      require(!keys.contains(UpdatePath::comparisonKey(file.path.substr(0, end))));
    }
  }
}

}  // namespace

void UpdateTarget::validate() const {
  require(isSha256Hex(releaseId) && releaseId == archiveSha256);
  require(isWithin(archiveBytes, 1, UpdateLimits::kMaximumArchiveBytes));
  require(isWithin(expandedBytes, 1, UpdateLimits::kMaximumExpandedBytes));
  require(!files.empty() && files.size() <= UpdateLimits::kMaximumFileCount);
  require(minNativeBuild >= 1 && maxNativeBuild.value_or(minNativeBuild) >= minNativeBuild);
  require(matches(webRevision, "[0-9a-f]{40,64}"));
  require(!bridgeVersion.empty() && UpdateConfiguration::areCapabilities(requiredCapabilities));
  require(fromBase64(signatureBase64).value_or(Bytes()).size() == kSignatureBytes);

  checkFolders(*this, checkFiles(*this));
  const auto has = [&](const char* path) { return std::ranges::count(files, path, &UpdateFile::path) > 0; };
  const auto index = std::ranges::find(files, "index.html", &UpdateFile::path);
  require(index != files.end() && index->sizeBytes > 0);
  require(has("velmor-files.json") && has("velmor-web-build.json"));
}

bool UpdateTarget::isCompatible(std::int64_t nativeBuild, const UpdateConfiguration& configuration) const {
  const auto isOffered = [&](const std::string& name) {
    return std::ranges::count(configuration.capabilities, name) > 0;
  };
  return isWithin(nativeBuild, minNativeBuild, maxNativeBuild.value_or(nativeBuild)) &&
         bridgeVersion == configuration.bridgeVersion && std::ranges::all_of(requiredCapabilities, isOffered);
}

}  // namespace velmor
