#include "auth/install_marker.h"

#include "core/worker.h"
#include "platform/files.h"

namespace velmor {

Task<> NativeAuthInstallMarker::ensureInstalled(AsyncFunction<void()> onFreshInstall) {
  if (exists(file_)) co_return;
  if (onFreshInstall) co_await onFreshInstall();
  co_await onWorker([file = file_] {
    createPrivateFolder(file.parent_path());
    // Restored on another computer, the marker would vouch for a keyring that it has never seen.
    leaveOutOfBackups(file.parent_path());
    replaceFile(file, Bytes{1});
  });
}

Task<> NativeAuthInstallMarker::remove() {
  co_await onWorker([file = file_] {
    if (std::filesystem::remove(file)) syncFolder(file.parent_path());
  });
}

}  // namespace velmor
