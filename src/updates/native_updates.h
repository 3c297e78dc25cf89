#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "core/json.h"
#include "core/spawn.h"
#include "platform/resources.h"

namespace velmor {

/// `status` is the document that `NativeUpdates::status` gives.
struct UpdateStatusChanged {
  Json status;
};
/// The web build in use did not start; the page must be built anew from the one chosen instead.
struct UpdateRollbackRequired {};

/// Decides which web build the main page runs. Nothing fetches newer builds yet, so it is the one inside the
/// application, and no check ever runs. Main loop only.
class NativeUpdates {
 public:
  /// `buildRecord` is written by the release tools and may be missing.
  explicit NativeUpdates(std::filesystem::path buildRecord = resource("NativeBuildRecord.json"))
      : buildRecord_(std::move(buildRecord)) {}

  /// The root of the web build to serve. The first call of the process fixes the answer.
  std::filesystem::path launchURL(std::filesystem::path embedded, std::string nativeBuild);
  /// None before the first `launchURL`.
  const std::optional<std::filesystem::path>& currentWebRoot() const { return selected_; }
  /// What the page and the settings window are told.
  Json status() const;

  /// A check for newer builds runs only in front and with a network.
  void setForeground(bool active) { foreground_ = active; }
  void setNetworkAvailable(bool available) { networkAvailable_ = available; }
  void cancelCheck() { check_.cancel(); }
  void sessionEnded() { cancelCheck(); }

 private:
  std::filesystem::path buildRecord_;
  std::string nativeBuild_ = "0";
  std::string embeddedRelease_ = "embedded";
  std::optional<std::filesystem::path> selected_;
  bool foreground_ = true;
  bool networkAvailable_ = false;
  Running<> check_;
};

}  // namespace velmor
