#pragma once

#include <memory>
#include <string>

#include "core/bytes.h"
#include "core/task.h"

namespace velmor {

/// What a PDF document tells, read by programs of their own. All fail as `runProgram` does.

/// Whether the bytes open as a PDF document, if need be with a password.
Task<bool> opensAsPdf(std::shared_ptr<const Bytes> bytes);
/// How many pages it shows without a password; 0 for bytes that are damaged or no PDF document.
Task<int> pdfPageCount(std::shared_ptr<const Bytes> bytes);
/// The text of its first page, with a line break after every line; empty when there is none.
Task<std::string> pdfFirstPageText(std::shared_ptr<const Bytes> bytes);

}  // namespace velmor
