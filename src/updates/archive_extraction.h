#pragma once

#include <functional>

#include "updates/archive_entries.h"

namespace velmor {

/// Hands out the contents of a file in pieces, in order, never more than its listed size. Throws
/// `UpdateFailure::corruptArchive` unless they are exactly the listed contents. What `take` throws comes
/// through.
void unpack(const ArchiveEntry& entry, const std::function<void(ByteView)>& take);

}  // namespace velmor
