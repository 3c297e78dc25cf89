#pragma once

#include "bridge/page_host.h"
#include "bridge/plugins.h"
#include "content/content_services.h"
#include "offline/cached_replies.h"
#include "offline/offline_runtime.h"

namespace velmor {

struct OfflineAccess {
  OfflineRuntime& runtime;
  CachedReplies& replies;
  Isolated<OfflineVault>& vault;
  const MobileAccountCoordinator& accounts;
};
/// `VelmorOffline`: what is saved on this device, and how it comes here and goes.
void addOfflinePlugin(Plugins& plugins, const OfflineAccess& with);
/// `VelmorContent`: manifests and assets of the service's documents.
void addContentPlugin(Plugins& plugins, OfflineRuntime& offline);
/// `VelmorArtifacts`: what the service's document viewer shows.
void addArtifactsPlugin(Plugins& plugins, NativeArtifactsRuntime& artifacts);
/// `VelmorFiles`: documents for the person to look at and to keep.
void addFilesPlugin(Plugins& plugins, ContentServices& content, const PageHost& host);

}  // namespace velmor
