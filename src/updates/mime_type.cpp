/*
 * Finds a MIME type by the last extension of a file name, whatever its case, without opening the
 * file.
 */
#include "updates/mime_type.h"

#include <unordered_map>

#include "core/text.h"

namespace velmor {

std::string mimeType(const std::filesystem::path& file) {
  // Built on the first call and not changed afterwards, so threads may read it at the same time.
  static const std::unordered_map<std::string, const char*> types = {
      {".html", "text/html"},
      {".css", "text/css"},
      {".js", "text/javascript"},
      {".mjs", "text/javascript"},
      {".json", "application/json"},
      {".wasm", "application/wasm"},
      {".webmanifest", "application/manifest+json"},
      {".txt", "text/plain"},
      {".xml", "application/xml"},
      {".pdf", "application/pdf"},
      {".svg", "image/svg+xml"},
      {".png", "image/png"},
      {".jpg", "image/jpeg"},
      {".jpeg", "image/jpeg"},
      {".gif", "image/gif"},
      {".webp", "image/webp"},
      {".avif", "image/avif"},
      {".ico", "image/x-icon"},
      {".woff", "font/woff"},
      {".woff2", "font/woff2"},
      {".ttf", "font/ttf"},
      {".otf", "font/otf"},
  };
  // "app.min.JS" is looked up as ".js". "LICENSE" and a bare ".json" have no extension by the
  // rules of `std::filesystem`, so both get the general type for bytes.
  const auto found = types.find(asciiLowerCased(file.extension().string()));
  return found == types.end() ? "application/octet-stream" : found->second;
}

}  // namespace velmor
