#pragma once

#include <cstdint>
#include <vector>

#include "core/bytes.h"
#include "updates/update_records.h"

namespace velmor {

/// A file of a ZIP archive, by the bytes that hold it. Refers to the archive and the target.
struct ArchiveEntry {
  const UpdateFile* file;
  ByteView data;
  bool deflated;
  std::uint32_t checksum;
};

namespace UpdateArchive {

/// Reads the headers of an archive, which must hold exactly the files of the target, back to back, and not a
/// byte besides: there is one way to read it, and nothing can hide in it. Throws `UpdateFailure`.
std::vector<ArchiveEntry> validateHeaders(ByteView archive, const UpdateTarget& target);

}  // namespace UpdateArchive
}  // namespace velmor
