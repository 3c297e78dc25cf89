#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/bytes.h"

namespace velmor {

/// What documents may leave the page for a person's disk, and under which names. No state; any thread.
namespace ShareFilePolicy {

struct InlineExport {
  Bytes data;
  std::string mimeType;  // In lower case, without parameters.
};

/// Checks a document that the page sends along. Throws `OfflineError::invalidAsset`, or `Json::exception` for
/// JSON that is none. Takes a while for a large one.
InlineExport validate(std::string_view base64, std::string_view mimeType);

/// A name that is safe on every disk, with the ending that belongs to the type.
std::string fileName(std::string_view suggested, std::string_view mimeType);

/// Whether the bytes are a package of this kind of office document.
bool isOfficePackage(ByteView bytes, std::string_view mainPart);

inline constexpr auto kDocx = "application/vnd.openxmlformats-officedocument.wordprocessingml.document";
inline constexpr auto kDocxMainPart = "word/document.xml";
inline constexpr auto kPdf = "application/pdf";
inline constexpr std::string_view kPdfStart = "%PDF-";

}  // namespace ShareFilePolicy
}  // namespace velmor
