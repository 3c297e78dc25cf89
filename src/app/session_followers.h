#pragma once

#include "auth/session_listener.h"
#include "browser/scc_browser.h"
#include "core/worker.h"
#include "desktop/printing.h"
#include "desktop/website_data.h"
#include "identity/remembered_device.h"
#include "offline/offline_runtime.h"
#include "research/research_services.h"
#include "updates/native_updates.h"
#include "vault/account_removal.h"
#include "vault/mobile_account_coordinator.h"
#include "vault/offline_vault.h"

namespace velmor {

/// Passes on what happens to the session to the services that must not outlive it.
class SessionFollowers : public SessionListener {
 public:
  struct Collaborators {
    NativeUpdates& updates;
    Isolated<OfflineVault>& vault;
    MobileAccountCoordinator& accounts;
    WebsiteData& websiteData;
    /// Where the identity provider's client keeps what it remembers.
    OfflineKeyStore& signInKeys;
    OfflineRuntime& offline;
    ResearchServices& research;
    SCCBrowser& browser;
  };

  explicit SessionFollowers(const Collaborators& with) : with_(with) {}

  void signInBegan() override { with_.updates.cancelCheck(); }
  void sessionEnded(std::optional<std::string> ownerId, std::int64_t generation) override {
    with_.updates.sessionEnded(ownerId, generation);
    closePrintDialogs();
  }
  Task<> removeAccount(std::string digest) override {
    // A download that still writes would bring files back.
    co_await outcome(with_.offline.reconcileAccount());
    // All that can go goes now, whatever fails.
    const auto device = co_await outcome(RememberedDevices(with_.signInKeys).forget(digest));
    const auto saved = co_await outcome(velmor::removeAccount(with_.vault, with_.accounts, digest));
    const auto login = co_await outcome(with_.research.logins.removeErased(digest));
    const auto researchSite = co_await outcome(with_.browser.removeErased(digest));
    co_await with_.websiteData.remove(std::move(digest));
    saved.value();
    login.value();
    device.value();
    researchSite.value();
  }

 private:
  Collaborators with_;
};

}  // namespace velmor
