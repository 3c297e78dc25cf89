#pragma once

#include <filesystem>

#include "core/bytes.h"
#include "platform/files.h"

namespace velmor {

/// Saves a file where a person wants it. It stands where a link leads and has the group and permissions of
/// the earlier file, or else those that new files usually get. A failure leaves the earlier file whole and no
/// new one. Blocks: call it on a worker.
void saveFile(const std::filesystem::path& path, ByteView contents, Files& files = Files::system());

}  // namespace velmor
