#include "desktop/web_obstacle.h"

#include <unistd.h>

#include <cerrno>

#include "platform/gio.h"

namespace velmor {
namespace {

/// The library does without the helper there, or tries it before.
bool isInContainer() {
  return g_getenv("SNAP") || g_file_test("/.flatpak-info", G_FILE_TEST_EXISTS) ||
         g_file_test("/run/.containerenv", G_FILE_TEST_EXISTS);
}

/// Why the helper that isolates each page does not work here, in its own words; none when it does.
std::optional<std::string> refusalOfHelper() {
  const char* const command[] = {"/usr/bin/bwrap", "--ro-bind", "/",     "/",
                                 "--proc",         "/proc",     "--dev", "/dev",
                                 "--unshare-all",  "true",      nullptr};
  GlibCheck error;
  char* words = nullptr;
  int status = 0;
  g_spawn_sync(nullptr, const_cast<char**>(command), nullptr, G_SPAWN_STDOUT_TO_DEV_NULL, nullptr, nullptr,
               nullptr, &words, &status, error);
  const GText told(words);
  try {
    error.raise();
  } catch (const GlibError& missing) {
    return missing.what();
  }
  return status == 0 ? std::nullopt : std::optional<std::string>(g_strchomp(told.get()));
}

}  // namespace

std::optional<std::string> webObstacle() {
  const GText folder(g_build_filename(g_get_user_runtime_dir(), "webkitgtk", nullptr));
  if (g_mkdir_with_parents(folder.get(), 0700) != 0 || access(folder.get(), W_OK | X_OK) != 0) {
    return "Velmor.Law cannot use the folder " + std::string(folder.get()) + ": " + g_strerror(errno) + ".";
  }
  const auto refusal = isInContainer() ? std::nullopt : refusalOfHelper();
  if (!refusal) return std::nullopt;
  return "Velmor.Law needs the program bwrap, which does not work on this computer. " + *refusal;
}

}  // namespace velmor
