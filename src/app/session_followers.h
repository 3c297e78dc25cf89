#pragma once

#include "app/website_data.h"
#include "auth/session_listener.h"
#include "core/worker.h"
#include "identity/remembered_device.h"
#include "research/research_services.h"
#include "updates/native_updates.h"
#include "vault/account_removal.h"
#include "vault/mobile_account_coordinator.h"
#include "vault/offline_vault.h"

namespace velmor {

/// Passes on what happens to the session to the services that must not outlive it.
class SessionFollowers : public SessionListener {
 public:
  SessionFollowers(NativeUpdates& updates, Isolated<OfflineVault>& vault, MobileAccountCoordinator& accounts,
                   WebsiteData& websiteData, OfflineKeyStore& signInKeys, ResearchServices& research)
      : updates_(updates),
        vault_(vault),
        accounts_(accounts),
        websiteData_(websiteData),
        devices_(signInKeys),
        research_(research) {}

  void signInBegan() override { updates_.cancelCheck(); }
  void sessionEnded(std::optional<std::string>, std::int64_t) override { updates_.sessionEnded(); }
  Task<> removeAccount(std::string digest) override {
    // All that can go goes now, whatever fails.
    const auto device = co_await outcome(devices_.forget(digest));
    const auto saved = co_await outcome(velmor::removeAccount(vault_, accounts_, digest));
    const auto login = co_await outcome(research_.logins.removeErased(digest));
    co_await websiteData_.remove(std::move(digest));
    saved.value();
    login.value();
    device.value();
  }

 private:
  NativeUpdates& updates_;
  Isolated<OfflineVault>& vault_;
  MobileAccountCoordinator& accounts_;
  WebsiteData& websiteData_;
  RememberedDevices devices_;
  ResearchServices& research_;
};

}  // namespace velmor
