#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "core/record_json.h"
#include "platform/crypto.h"

/// Records that nobody without the key can change unnoticed. Blocks.
namespace velmor::AuthenticatedFile {

/// The payload of a file that is regular, not too large and was made with this key; else `corruptArchive`.
Bytes read(const std::filesystem::path& file, const SymmetricKey& key);
/// The contents of such a file.
std::string contentsFor(std::string_view payload, const SymmetricKey& key);

/// The payload for a record: with sorted keys, so that equal records give equal files.
template <class Record>
std::string payloadOf(const Record& record) {
  return parseJson(jsonText(record, DateForm::iso)).dump();
}

}  // namespace velmor::AuthenticatedFile
