#pragma once

#include <cstdint>
#include <filesystem>

#include "platform/crypto.h"

namespace velmor::UpdateCrypto {

/// The digest of a file that must be regular, no symbolic link and no larger than `maximumBytes`; otherwise
/// fails with `UpdateFailure`. A file that cannot be read fails with `std::system_error`.
Digest sha256(const std::filesystem::path& file, std::uint64_t maximumBytes);

}  // namespace velmor::UpdateCrypto
