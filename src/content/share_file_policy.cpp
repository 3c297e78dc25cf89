/*
 * Decides whether a document sent as Base64 may be exported, and under what name it is stored.
 * `validate` goes from cheap checks to dear ones: length of the text, decoding, size, then a look
 * at the content that depends on the declared type. `fileName` works apart from it, on the
 * suggested name and the type alone. Both cut the type at its parameters with `baseType`, and
 * nothing is kept between calls.
 */
#include "content/share_file_policy.h"

#include <algorithm>
#include <array>
#include <utility>

#include "core/json.h"
#include "core/offline_error.h"
#include "core/text.h"
#include "platform/crypto.h"

namespace velmor {
namespace {

// Base64 turns 3 bytes into 4 characters, padded: 16,777,216 bytes make 5,592,406 groups, so
// 22,369,624 characters.
constexpr std::size_t kLongestText = 22'369'624;  // The Base64 of the largest data.
constexpr std::size_t kLargestData = 16'777'216;
constexpr std::size_t kLongestMimeType = 256;
constexpr std::size_t kLongestName = 180;
constexpr auto kDefaultName = "Velmor.Law-document";
constexpr auto kXlsx = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

constexpr std::array<std::pair<std::string_view, std::string_view>, 9> kExtensions = {
    {{ShareFilePolicy::kPdf, "pdf"},
     {ShareFilePolicy::kDocx, "docx"},
     {kXlsx, "xlsx"},
     {"application/msword", "doc"},
     {"text/plain", "txt"},
     {"text/markdown", "md"},
     {"text/calendar", "ics"},
     {"text/csv", "csv"},
     {"application/json", "json"}}};

void require(bool holds, const char* detail) {
  if (!holds) throw OfflineError::invalidAsset(detail);
}

bool has(std::string_view text, std::string_view part) { return text.find(part) != std::string_view::npos; }

/// The part before the parameters, as it stands; empty when there is none.
std::string_view baseType(std::string_view mimeType) {
  // Leading semicolons are skipped first, so ";text/plain;charset=utf-8" gives "text/plain". With
  // nothing but semicolons the search finds no position, and `min` keeps the removal within the
  // text.
  mimeType.remove_prefix(std::min(mimeType.find_first_not_of(';'), mimeType.size()));
  return mimeType.substr(0, mimeType.find(';'));
}

void validateContent(ByteView data, const std::string& type) {
  const auto text = textOf(data);
  if (type == "text/markdown" || type == "text/plain" || type == "text/csv" || type == "text/calendar") {
    require(isUtf8(text), "The export is not valid UTF-8 text.");
    const bool isCalendar = has(text, "BEGIN:VCALENDAR") && has(text, "END:VCALENDAR");
    // The markers are demanded of calendars alone; the other text types pass once they are UTF-8.
    require(type != "text/calendar" || isCalendar, "The calendar export is invalid.");
  } else if (type == "application/json") {
    (void)parseJson(text);
  } else if (type == ShareFilePolicy::kPdf) {
    require(text.starts_with(ShareFilePolicy::kPdfStart), "The PDF export header is invalid.");
  } else if (type == ShareFilePolicy::kDocx || type == kXlsx) {
    const auto* mainPart = type == kXlsx ? "xl/workbook.xml" : ShareFilePolicy::kDocxMainPart;
    require(ShareFilePolicy::isOfficePackage(data, mainPart), "The Office export package is invalid.");
  } else {
    require(false, "This export format is not supported.");
  }
}

}  // namespace

ShareFilePolicy::InlineExport ShareFilePolicy::validate(std::string_view base64, std::string_view mimeType) {
  // The length is compared before decoding, so an oversized text costs no memory for its bytes.
  auto data = base64.size() <= kLongestText ? fromBase64(base64) : std::nullopt;
  const bool isBounded = data && data->size() <= kLargestData && mimeType.size() <= kLongestMimeType &&
                         mimeType.find_first_of("\r\n") == std::string_view::npos;
  require(isBounded, "Exports are limited to 16 MB.");
  // `validateContent` compares exact lower-case types, so " Text/CSV ; charset=utf-8" has to
  // become "text/csv" first.
  auto type = asciiLowerCased(trimmed(baseType(mimeType)));
  validateContent(*data, type);
  return {std::move(*data), std::move(type)};
}

std::string ShareFilePolicy::fileName(std::string_view suggested, std::string_view mimeType) {
  // Marks that turn the direction of writing could hide the true ending. The joiners are part of words.
  auto name = trimmed(replaced(suggested, "[[\\p{Cc}\\p{Cf}/\\\\:]-[\\u200C\\u200D]]", "_"));
  name = beginning(name, kLongestName);
  // Slashes are underscores by now, so "../x" is harmless as ".._x"; only a whole name of one or
  // two dots would still mean a directory.
  if (name.empty() || name == "." || name == "..") name = kDefaultName;

  const auto known =
      std::ranges::find(kExtensions, baseType(mimeType), [](const auto& row) { return row.first; });
  if (known == kExtensions.end()) return name;
  const auto dot = name.rfind('.');
  const auto extension = dot == std::string::npos ? "" : asciiLowerCased(name.substr(dot + 1));
  // The ending is compared in lower case, so "Brief.PDF" stays as it is, while "brief.v2" becomes
  // "brief.v2.pdf". It is added after the cut to `kLongestName`, which therefore cannot remove it.
  return extension == known->second ? name : name.append(".").append(known->second);
}

bool ShareFilePolicy::isOfficePackage(ByteView bytes, std::string_view mainPart) {
  const auto text = textOf(bytes);
  // A ZIP package stores the names of its entries uncompressed, so a plain search finds them
  // without unpacking anything.
  return text.starts_with("PK\x03\x04") && has(text, mainPart) && has(text, "[Content_Types].xml");
}

}  // namespace velmor
