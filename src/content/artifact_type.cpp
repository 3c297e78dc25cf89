#include <fcntl.h>

#include <array>
#include <optional>
#include <string_view>

#include "content/native_artifact_policy.h"
#include "core/offline_error.h"
#include "core/outcome.h"
#include "core/text.h"
#include "platform/files.h"

namespace velmor {
namespace {

using namespace std::string_view_literals;

constexpr auto kUnknown = "application/octet-stream";
constexpr auto kJson = "application/json";
constexpr auto kPdf = "application/pdf";

constexpr std::array<std::pair<std::string_view, const char*>, 7> kSignatures = {
    {{"\x89PNG\r\n\x1A\n"sv, "image/png"},
     {"\xFF\xD8\xFF"sv, "image/jpeg"},
     {"GIF87a"sv, "image/gif"},
     {"GIF89a"sv, "image/gif"},
     {"BM"sv, "image/bmp"},
     {"II*\0"sv, "image/tiff"},
     {"MM\0*"sv, "image/tiff"}}};

void require(bool holds, const char* detail) {
  if (!holds) throw OfflineError::invalidAsset(detail);
}

std::string startOf(const std::filesystem::path& file) {
  std::array<std::uint8_t, 16> start;
  const auto size = OpenFile(file, O_RDONLY).read(start);
  return std::string(textOf(ByteView(start).first(size)));
}

std::optional<std::string> imageType(std::string_view start) {
  if (start.size() >= 12 && start.starts_with("RIFF") && start.substr(8, 4) == "WEBP") return "image/webp";
  for (const auto& [signature, type] : kSignatures) {
    if (start.starts_with(signature)) return type;
  }
  return std::nullopt;
}

void parse(const std::filesystem::path& file) {
  (void)parseJson(textOf(readFile(file, NativeArtifactPolicy::kMaximumJSONBytes)));
}

}  // namespace

const BoundedDownloadTransport::MimeLimits& NativeArtifactPolicy::mimeLimits() {
  static const BoundedDownloadTransport::MimeLimits limits = {
      {kJson, kMaximumJSONBytes},         {"text/json", kMaximumJSONBytes},
      {"image/png", kMaximumImageBytes},  {"image/jpeg", kMaximumImageBytes},
      {"image/webp", kMaximumImageBytes}, {"image/gif", kMaximumImageBytes},
      {"image/bmp", kMaximumImageBytes},  {"image/tiff", kMaximumImageBytes},
      {kPdf, kMaximumDocumentBytes},      {kUnknown, kMaximumDocumentBytes}};
  return limits;
}

std::string NativeArtifactPolicy::validatedMIMEType(const std::filesystem::path& file,
                                                    const std::string& declared) {
  const auto size = std::filesystem::file_size(file);
  const auto type = declared.empty() ? kUnknown : asciiLowerCased(declared);
  const auto limit = mimeLimits().find(type);
  require(limit != mimeLimits().end() && size <= limit->second,
          "The artifact type or size is not permitted.");
  if (type == kJson || type == "text/json") {
    parse(file);
    return kJson;
  }
  const auto start = startOf(file);
  if (start.starts_with("%PDF-")) return kPdf;
  require(type != kPdf, "The PDF header is invalid.");
  require(size <= kMaximumImageBytes, "The artifact exceeds its image limit.");
  if (auto image = imageType(start)) return *image;
  const bool isJson = type == kUnknown && size <= kMaximumJSONBytes && attempt([&] { parse(file); });
  require(isJson, "The artifact bytes are not a supported image or JSON document.");
  return kJson;
}

}  // namespace velmor
