#include "app/instance_lock.h"

#include <fcntl.h>
#include <glib.h>

#include <fstream>

#include "platform/files.h"

namespace velmor {
namespace {

std::filesystem::path lockIn(const std::filesystem::path& folder) {
  createPrivateFolder(folder);
  return folder / "instance.lock";
}

}  // namespace

InstanceLock::InstanceLock(const std::filesystem::path& folder)
    : computer_(folder / "instance.computer"),
      file_(lockIn(folder), O_RDWR | O_CREAT, 0600),
      held_(file_.lock()) {
  // In a file of its own: other computers may see only what has been closed, and read nothing that is locked.
  // On a full disk it stays empty.
  if (held_) std::ofstream(computer_) << g_get_host_name();
}

std::optional<std::string> InstanceLock::otherComputer() const {
  std::string name;
  std::ifstream(computer_) >> name;
  if (name.empty() || name == g_get_host_name()) return std::nullopt;
  return name;
}

}  // namespace velmor
