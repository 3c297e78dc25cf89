#include "platform/resources.h"

#include <algorithm>
#include <array>

namespace velmor {
namespace {

std::filesystem::path findFolder() {
  const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  // Installed; beside a program of the build tree; above its tests.
  const std::array places = {program / "../share/velmor-law", program / "resources",
                             program / "../resources"};
  const auto* found = std::ranges::find_if(places, [](const auto& place) { return is_directory(place); });
  return (found == places.end() ? places.front() : *found).lexically_normal();
}

}  // namespace

std::filesystem::path resource(std::string_view name) {
  static const auto folder = findFolder();
  return folder / name;
}

}  // namespace velmor
