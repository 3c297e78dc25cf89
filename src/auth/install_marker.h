#pragma once

#include <filesystem>

#include "core/task.h"

namespace velmor {

/// A file that tells the first launch of an installation from all later ones: the keyring may still hold
/// the session of an earlier installation.
class NativeAuthInstallMarker {
 public:
  explicit NativeAuthInstallMarker(const std::filesystem::path& dataFolder)
      : file_(dataFolder / "VelmorDesktopAuth" / "auth-install-v1") {}

  /// Runs the action, if any, and sets the marker, unless the marker is there. When either fails, the next
  /// call does both again.
  Task<> ensureInstalled(AsyncFunction<void()> onFreshInstall = {});
  /// Makes the next launch a first one.
  Task<> remove();

 private:
  std::filesystem::path file_;
};

}  // namespace velmor
