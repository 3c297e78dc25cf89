#include "updates/native_updates.h"

#include <utility>

#include "core/identifiers.h"
#include "platform/files.h"

namespace velmor {
namespace {

constexpr auto kUnnamed = "embedded";

/// Null when the file is missing or damaged: its release id is only for people to read.
Json readRecord(const std::filesystem::path& file) {
  constexpr std::uint64_t kLargest = 65'536;
  try {
    return parseJson(textOf(readFile(file, kLargest)));
  } catch (const std::exception&) {
    return nullptr;
  }
}

std::string releaseOf(const Json& build) {
  if (const Json web = build.is_object() ? build.value("web", Json()) : Json(); !web.is_null()) {
    return optionalText(web, "revision").value_or(kUnnamed);
  }
  if (const auto revision = optionalText(build, "webRevision")) return *revision;
  return optionalText(build, "sourceRevision").value_or(kUnnamed);
}

}  // namespace

std::filesystem::path NativeUpdates::launchURL(std::filesystem::path embedded, std::string nativeBuild) {
  if (!selected_) {
    nativeBuild_ = std::move(nativeBuild);
    const auto archive = optionalText(readRecord(buildRecord_), "otaArtifactSHA256");
    embeddedRelease_ = archive && isSha256Hex(*archive)
                           ? *archive
                           : releaseOf(readRecord(embedded / "velmor-web-build.json"));
    selected_ = std::move(embedded);
  }
  return *selected_;
}

Json NativeUpdates::status() const {
  return {{"version", 1},
          {"enabled", false},
          {"nativeBuild", nativeBuild_},
          {"embeddedRelease", embeddedRelease_},
          {"activeRelease", embeddedRelease_},
          {"state", "embedded"}};
}

}  // namespace velmor
