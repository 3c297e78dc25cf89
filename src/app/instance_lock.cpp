#include "app/instance_lock.h"

#include <fcntl.h>

#include "platform/files.h"

namespace velmor {
namespace {

std::filesystem::path lockIn(const std::filesystem::path& folder) {
  createPrivateFolder(folder);
  return folder / "instance.lock";
}

}  // namespace

InstanceLock::InstanceLock(const std::filesystem::path& folder)
    : file_(lockIn(folder), O_RDWR | O_CREAT, 0600), held_(file_.lock()) {}

}  // namespace velmor
