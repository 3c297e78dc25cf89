/*
 * Accepts a web build only if the record at its root names this platform, a recent enough bridge,
 * and the digest of the adapter script that lies in the build. The checks run in order and the
 * first that fails throws, so the adapter is hashed only when everything before it holds.
 */
#include "updates/web_compatibility.h"

#include <algorithm>
#include <utility>

#include "core/json.h"
#include "core/text.h"
#include "core/update_failure.h"
#include "platform/files.h"
#include "updates/update_crypto.h"

namespace velmor {
namespace {

constexpr std::uint64_t kLargestRecord = 65'536;
constexpr std::uint64_t kLargestAdapter = 262'144;

void require(bool holds) {
  if (!holds) throw UpdateFailure(UpdateFailure::Kind::incompatible);
}

// Iterating a JSON object visits its values, so this serves arrays and objects alike. An empty one
// passes.
bool holdsTexts(const Json& values) {
  return std::ranges::all_of(values, [](const Json& value) { return value.is_string(); });
}

bool supportsThisPlatform(const Json& platforms) {
  return platforms.is_array() && holdsTexts(platforms) && std::ranges::count(platforms, "macos") > 0;
}

/// At least 1.9.0.
bool isNewEnough(const std::string& bridge) {
  if (!matches(bridge, "[0-9]{1,9}\\.[0-9]{1,9}\\.[0-9]{1,9}")) return false;
  // Major counts before minor: 1.10.0 gives (1, 10) and passes, 1.8.7 gives (1, 8) and fails. Each
  // stoi stops at the next dot.
  return std::pair(std::stoi(bridge), std::stoi(bridge.substr(bridge.find('.') + 1))) >= std::pair(1, 9);
}

std::string adapterDigest(const std::filesystem::path& webRoot) {
  const auto adapter = webRoot / "native-automation/scc-adapter.js";
  try {
    require(!is_empty(adapter));
    return hex(UpdateCrypto::sha256(adapter, kLargestAdapter));
  } catch (const std::exception&) {
    // A missing adapter makes is_empty throw, which ends here as incompatible too.
    throw UpdateFailure(UpdateFailure::Kind::incompatible);
  }
}

}  // namespace

void NativeWebCompatibility::validate(const std::filesystem::path& webRoot) {
  const auto file = webRoot / "velmor-web-build.json";
  require(file_size(file) <= kLargestRecord);
  const Json record = parseJson(textOf(readFile(file, kLargestRecord)));
  require(record.is_object() && !record.contains("distribution"));
  require(supportsThisPlatform(record.value("supportedNativePlatforms", Json())));
  require(isNewEnough(optionalText(record.value("nativeBridge", Json()), "version").value_or("")));

  const Json automation = record.value("computerUse", Json());
  require(automation.is_object() && holdsTexts(automation));
  require(optionalText(automation, "action") == "scc.search");
  require(optionalText(automation, "adapterSHA256") == adapterDigest(webRoot));
}

}  // namespace velmor
