#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "auth/session_fence.h"
#include "core/growing_pause.h"
#include "core/json.h"
#include "core/native_runtime.h"
#include "core/single_flight.h"
#include "core/spawn.h"
#include "platform/resources.h"
#include "updates/update_http.h"
#include "updates/update_ledger.h"
#include "updates/web_build.h"

namespace velmor {

/// `status` is the document that `NativeUpdates::status` gives.
struct UpdateStatusChanged {
  Json status;
};
/// The web build in use did not start; the page must be built anew from the one chosen instead.
struct UpdateRollbackRequired {};

/// Decides which web build the main page runs, and finds newer ones. The first page of a process tries the
/// release that a check has staged. A page that confirms its start makes its release good; any other gives
/// way to the last good one, or to the build inside the application. Main loop only; lives as long as its
/// tasks.
class NativeUpdates {
 public:
  /// What brings newer builds. Without it only the build inside the application runs, and no check.
  struct Delivery {
    UpdateConfiguration configuration;
    UpdateHTTP& http;
    UpdateLedger& ledger;
    UpdateInstallationProvider& installation;
    UpdateRemovalContextStore& removalContexts;
    /// The items that updates keep, for work that nobody asked for.
    UpdateKeychain keychain;
    /// Lets the person unlock the keyring.
    AsyncFunction<void()> unlockKeyring;
    const NativeAuthSessionFence& fence;
    const NativeRuntime& runtime;
    Clock& clock;
  };

  /// `buildRecord` is written by the release tools and may be missing.
  explicit NativeUpdates(std::filesystem::path buildRecord = resource("NativeBuildRecord.json"),
                         std::optional<Delivery> delivery = {})
      : buildRecord_(std::move(buildRecord)), delivery_(std::move(delivery)) {}

  // Which build runs: native_updates.cpp.

  /// Names the web build inside the application, once in every process, and gives the root in use.
  std::filesystem::path launchURL(std::filesystem::path embedded, std::string nativeBuild);
  /// None before the first `launchURL`.
  const std::optional<std::filesystem::path>& currentWebRoot() const { return selected_; }
  /// The checked build for a new page of this session. Fails only when the one inside the application is
  /// damaged.
  Task<std::shared_ptr<const WebBuild>> webBuild(NativeAuthSessionFence::Authorization session);
  /// The build of the latest page; null before the first.
  const std::shared_ptr<const WebBuild>& pageBuild() const { return pageBuild_; }
  /// What the page and the settings window are told.
  Json status() const;

  // How a new release proves itself: native_updates_launch.cpp.

  /// The page has started. Throws `staleNonce` unless the nonce is that of the latest page.
  Task<> confirmLaunch(std::string nonce);
  /// The page does not stay up. Whether that takes its release back, because nobody has confirmed it yet.
  bool pageFailed();
  /// The person quits the program, perhaps before the page could start.
  Task<> quit();

  // Finding newer ones: native_updates_check.cpp.

  /// Runs a check, or joins the one that runs, and gives the status afterwards; never fails. Checks need the
  /// program in front, a page that is ready, a network, and half a minute between them. Only one that is not
  /// `automatic` may bring up the keyring's prompt.
  Task<Json> checkForUpdate(std::optional<NativeAuthSessionFence::Authorization> caller, bool automatic);
  void setForeground(bool active);
  void setNetworkAvailable(bool available);
  void cancelCheck();
  void sessionEnded(const std::optional<std::string>& ownerId, std::int64_t generation);

 private:
  Task<> choose();
  Task<std::shared_ptr<const WebBuild>> tryStaged(std::string releaseId);
  Task<std::shared_ptr<const WebBuild>> selectedBuild();
  Task<std::shared_ptr<const WebBuild>> releaseBuild(std::string releaseId);
  /// None: the build inside the application.
  void select(const std::optional<std::string>& releaseId);
  const char* settledState() const;
  void setState(const char* name);

  bool isOnTrial() const;
  Task<> recordLaunchAttempt(std::string ownerId, std::int64_t generation);
  Task<> watchHealth();
  void countForeground();
  Task<> rollBack();
  Task<> uploadEvents();

  struct Check {
    /// What `cancelCheck` cancels, and all of it with its bookkeeping.
    Running<> search, whole;
  };
  bool mayCheck() const;
  std::optional<Check> startCheck(const std::optional<NativeAuthSessionFence::Authorization>& caller);
  Task<> search(std::optional<NativeAuthSessionFence::Authorization> caller);
  Task<> finish(Running<> search);
  void checkUnasked();
  /// `date` is how the computer's date was set when the check began.
  void tryAgain(const std::optional<std::string>& reason, const std::exception_ptr& failure,
                Clock::Duration date);

  std::filesystem::path buildRecord_;
  std::optional<Delivery> delivery_;
  std::string nativeBuild_ = "0";
  std::string embeddedRelease_ = "embedded";
  std::filesystem::path embedded_;
  std::optional<std::filesystem::path> selected_;
  bool chosen_ = false;
  SingleFlight<> choosing_;
  std::shared_ptr<const WebBuild> checked_, pageBuild_, embeddedBuild_;
  std::string stateName_ = "embedded";

  bool foreground_ = true;
  bool networkAvailable_ = false;
  std::optional<Check> check_;
  std::optional<Clock::Instant> lastCheck_;
  Held<> nextCheck_;
  GrowingPause pause_{std::chrono::seconds(30), std::chrono::minutes(10)};

  Held<> healthWatch_;
  Clock::Duration healthElapsed_{};
  Clock::Instant lastHealthTick_;
};

}  // namespace velmor
