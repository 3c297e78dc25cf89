#pragma once

#include <functional>

#include "content/content_http.h"
#include "core/notifications.h"
#include "core/task.h"
#include "offline/download_pause.h"
#include "platform/network_state.h"
#include "platform/sleep.h"
#include "vault/vault_intake.h"

namespace velmor {

/// Of a request to the service that failed like this; no failure is a complete one.
DownloadEnd downloadEndOf(const std::exception_ptr& failure);

/// Brings the content of one job from the service into the vault.
class DownloadRun {
 public:
  DownloadRun(Isolated<OfflineVault>& vault, const MobileAccountCoordinator& accounts, ContentHTTP& http,
              const NetworkState& network)
      : vault_(vault), accounts_(accounts), http_(http), network_(network), intake_(vault, accounts) {}

  /// Ends when nothing of the download works any more. What went wrong is told by the job; one whose task was
  /// cancelled or whose account has ended stays as it stands. Calls `heard` whenever something has arrived.
  Task<DownloadEnd> run(OfflineJob job, OfflineAccount account, std::function<void()> heard);

 private:
  using Manifest = std::shared_ptr<const ContentManifest>;
  Task<Manifest> manifestFor(OfflineJob job, OfflineAccount account);
  /// Gives whether anything had to be downloaded.
  Task<bool> download(OfflineJob job, Outcome<Manifest> fetched, OfflineAccount account,
                      std::function<void()> heard);
  ContentDownloadTransport::Progress progressOf(const OfflineVault::Staging& staging,
                                                const OfflineVault::JobUpdate& completed,
                                                std::function<void()> heard);

  Isolated<OfflineVault>& vault_;
  const MobileAccountCoordinator& accounts_;
  ContentHTTP& http_;
  const NetworkState& network_;
  VaultIntake intake_;
  /// After each, connections from before it may be dead.
  int breaks_ = 0;
  Observer networkChange_ = observe<NetworkStateChanged>([this](const auto&) { ++breaks_; });
  Observer waking_ = observe<SystemDidWake>([this](const auto&) { ++breaks_; });
};

}  // namespace velmor
