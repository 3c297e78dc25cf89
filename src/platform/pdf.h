#pragma once

#include <memory>

#include "core/bytes.h"
#include "core/task.h"

namespace velmor {

/// Whether the bytes open as a PDF document, if need be with a password. Fails as `runProgram` does.
Task<bool> opensAsPdf(std::shared_ptr<const Bytes> bytes);

}  // namespace velmor
