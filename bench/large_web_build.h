#pragma once

#include <gio/gio.h>

#include <filesystem>
#include <map>
#include <string>

#include "places.h"
#include "platform/gio.h"
#include "support/temporary_folder.h"

namespace velmor::bench {

/// Packs the web build of the application with 100 MiB more, in so many files. `pages` replace some of its
/// own.
inline void packLargeWebBuild(const std::filesystem::path& target, std::size_t files,
                              const std::map<std::string, std::string>& pages = {}) {
  constexpr std::size_t kSize = 100 << 20;
  const test::TemporaryFolder source;
  std::filesystem::copy(VELMOR_SOURCE "/web", source.path(), std::filesystem::copy_options::recursive);
  for (const auto& [name, text] : pages) source.write(name, text);
  for (std::size_t i = 0; i < files; ++i) {
    source.write("assets/large/" + std::to_string(i) + ".bin", std::string(kSize / files, 'x'));
  }

  GlibCheck error;
  const auto packing = Ref<GSubprocess>::adopt(
      g_subprocess_new(G_SUBPROCESS_FLAGS_NONE, error, "/usr/bin/python3", VELMOR_SOURCE "/web/pack.py",
                       source.path().c_str(), target.c_str(), nullptr));
  error.raise();
  g_subprocess_wait_check(packing.get(), nullptr, error);
  error.raise();
}

}  // namespace velmor::bench
