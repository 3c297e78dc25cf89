#pragma once

#include "core/json.h"
#include "vault/content_manifest.h"
#include "vault/offline_index.h"

namespace velmor {

/// The content that the options name. Throws `DesktopFailure`, `OfflineError::invalidManifest`, or
/// `Json::exception` for a member of another type.
ContentResource resourceFrom(const Json& options);

/// Captures of the research browser are the page's business only when they were made for it.
bool isBridgeVisible(const ContentResource& resource);

/// The same status without the jobs that the page may not see.
OfflineStatus bridgeVisibleStatus(OfflineStatus status);

}  // namespace velmor
