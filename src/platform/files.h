#pragma once

#include <cstdint>
#include <filesystem>

#include "core/bytes.h"

namespace velmor {

/// All failures are `std::system_error` with the system's code, so callers can tell a missing file from
/// one that cannot be read.

/// The whole file; a file larger than `maximum` bytes fails with `EFBIG`.
Bytes readFile(const std::filesystem::path& path, std::uint64_t maximum);

/// Replaces the file so that after a crash either the old or the new contents are there, whole: contents,
/// then name, then folder reach the disk. Readable by the user alone.
void replaceFile(const std::filesystem::path& path, ByteView contents);

/// Creates the folder and its missing parents, for the user alone.
void createPrivateFolder(const std::filesystem::path& path);

/// Puts the folder's entries on disk.
void syncFolder(const std::filesystem::path& path);

}  // namespace velmor
