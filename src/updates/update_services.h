#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "platform/bounded_download.h"
#include "updates/desktop_update_installation.h"
#include "updates/native_updates.h"

namespace velmor {

/// What keeps the web build current, built in order.
struct UpdateServices {
  struct Needs {
    /// Whose releases to follow. What it throws, or `enabled` being off, leaves the build inside the
    /// application.
    std::function<UpdateConfiguration()> configuration;
    std::filesystem::path folder;
    std::filesystem::path transitFolder;
    std::string keyringLabel;
    HttpClient& http;
    /// The current session, with a new token if `forceRefresh`.
    AsyncFunction<UpdateAuthorization(bool forceRefresh)> authorization;
    const NativeAuthSessionFence& fence;
    const NativeRuntime& runtime;
    Clock& clock;
  };
  explicit UpdateServices(const Needs& needs);
  UpdateServices(const UpdateServices&) = delete;

  /// What an administrator needs to approve this installation. The person asked for it, so the keyring may
  /// bring up its prompt. Throws `UpdateFailure`.
  Task<Json> enrollmentRecord();

 private:
  std::optional<NativeUpdates::Delivery> delivery(const Needs& needs);
  Task<> unlockKeyring();

  OfflineKeychain promptingItems_, items_;
  UpdateKeychain keychain_{items_};
  DesktopUpdateInstallation installation_{keychain_};
  UpdateRemovalContextStore removalContexts_;
  BoundedDownloadTransport transport_;
  std::optional<UpdateConfiguration> configuration_;
  UpdateHTTP http_;
  UpdateLedger ledger_;

 public:
  NativeUpdates updates;
};

}  // namespace velmor
