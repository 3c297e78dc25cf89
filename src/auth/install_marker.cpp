#include "auth/install_marker.h"

#include "core/worker.h"
#include "platform/files.h"

namespace velmor {
namespace {

/// Where a removed marker lies until it is needed again, which must not fail on a full disk.
std::filesystem::path spareOf(std::filesystem::path file) { return file += ".off"; }

bool moved(const std::filesystem::path& from, const std::filesystem::path& to) {
  if (!exists(from)) return false;
  rename(from, to);
  syncFolder(to.parent_path());
  return true;
}

}  // namespace

Task<> NativeAuthInstallMarker::ensureInstalled(AsyncFunction<void()> onFreshInstall) {
  if (exists(file_)) co_return;
  if (onFreshInstall) co_await onFreshInstall();
  if (moved(spareOf(file_), file_)) co_return;
  co_await onWorker([file = file_] {
    createPrivateFolder(file.parent_path());
    // Restored on another computer, the marker would vouch for a keyring that it has never seen.
    leaveOutOfBackups(file.parent_path());
    replaceFile(file, Bytes{1});
  });
}

Task<> NativeAuthInstallMarker::remove() {
  moved(file_, spareOf(file_));
  co_return;
}

}  // namespace velmor
