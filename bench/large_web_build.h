#pragma once

#include <gio/gio.h>

#include <filesystem>
#include <map>
#include <random>
#include <string>

#include "places.h"
#include "platform/gio.h"
#include "support/temporary_folder.h"

namespace velmor::bench {

/// The web build of the application with 100 MiB more, in so many files. `pages` replace some of its own.
class LargeWebBuild {
 public:
  explicit LargeWebBuild(std::size_t files, const std::map<std::string, std::string>& pages = {}) {
    constexpr std::size_t kSize = 100 << 20;
    std::filesystem::copy(VELMOR_SOURCE "/web", folder_.path(), std::filesystem::copy_options::recursive);
    for (const auto& [name, text] : pages) folder_.write(name, text);
    for (std::size_t i = 0; i < files; ++i) {
      folder_.write("assets/large/" + std::to_string(i) + ".txt", letters(kSize / files));
    }
  }

  /// As the release tools take it.
  const std::filesystem::path& source() const { return folder_.path(); }

  void pack(const std::filesystem::path& target) const {
    GlibCheck error;
    const auto packing = Ref<GSubprocess>::adopt(
        g_subprocess_new(G_SUBPROCESS_FLAGS_NONE, error, "/usr/bin/python3", VELMOR_SOURCE "/web/pack.py",
                         source().c_str(), target.c_str(), nullptr));
    error.raise();
    g_subprocess_wait_check(packing.get(), nullptr, error);
    error.raise();
  }

 private:
  /// Takes a quarter of its size in an archive, which is nearly all that an archive may have.
  std::string letters(std::size_t size) {
    std::string text(size, ' ');
    for (char& letter : text) letter = "abcd"[random_() % 4];
    return text;
  }

  test::TemporaryFolder folder_;
  std::minstd_rand random_;
};

}  // namespace velmor::bench
