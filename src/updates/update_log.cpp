#include "updates/update_log.h"

#include <glib.h>

#include <string>

namespace velmor {
namespace {

void log(const std::string& line) { g_log("VelmorOTA", G_LOG_LEVEL_MESSAGE, "%s", line.c_str()); }

}  // namespace

void logUpdateState(const Json& status) {
  const auto part = [&](const char* key, const char* otherwise) {
    return optionalText(status, key).value_or(otherwise);
  };
  log("state=" + part("state", "unknown") + " active=" + part("activeRelease", "embedded") +
      " staged=" + part("stagedRelease", "none") + " reason=" + part("reason", "none"));
}

void logUnusableConfiguration() {
  log("Updates are off: the configuration's section \"updates\" is missing or breaks a rule.");
}

void logArchivePhase(UpdateArchivePhase phase) { log("archivePhase=" + std::string(nameOf(phase))); }

}  // namespace velmor
