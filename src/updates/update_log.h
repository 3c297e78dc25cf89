#pragma once

#include "core/json.h"
#include "updates/update_archive.h"

/// What the desktop's log hears of updates; nothing in it is secret. Any thread.
namespace velmor {

/// `status` is the document of `NativeUpdates::status`.
void logUpdateState(const Json& status);
void logUnusableConfiguration();
void logArchivePhase(UpdateArchivePhase phase);

}  // namespace velmor
