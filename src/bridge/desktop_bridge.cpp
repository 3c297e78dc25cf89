#include "bridge/desktop_bridge.h"

#include <utility>

#include "account/account_model.h"
#include "auth/session.h"
#include "bridge/visible_content.h"
#include "browser/computer_use_request.h"
#include "core/desktop_policy.h"
#include "core/native_runtime.h"
#include "core/offline_error.h"
#include "core/record_json.h"
#include "core/spawn.h"
#include "core/url.h"
#include "platform/network_state.h"
#include "research/scc_credential_store.h"
#include "runs/scc_run_store.h"
#include "speech/speech_events.h"
#include "updates/native_updates.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

std::shared_ptr<DesktopBridge> DesktopBridge::create(const Collaborators& with,
                                                     NativeAuthSessionFence::Authorization authorization) {
  std::shared_ptr<DesktopBridge> bridge(new DesktopBridge(with, std::move(authorization)));
  // The transport never keeps the bridge alive: a call that outlives it ends as "account changed".
  bridge->transport_ = std::make_shared<DesktopMessageTransport>(
      with.fence, bridge->authorization_,
      [weak = std::weak_ptr(bridge)](std::string plugin, std::string method, Json options) -> Task<Json> {
        const auto self = weak.lock();
        if (!self) throw OfflineError::accountChanged();
        co_return co_await self->handle(std::move(plugin), std::move(method), std::move(options));
      });
  bridge->observeEvents();
  return bridge;
}

DesktopBridge::DesktopBridge(const Collaborators& with, NativeAuthSessionFence::Authorization authorization)
    : with_(with),
      authorization_(std::move(authorization)),
      integration_(std::make_shared<Integration>(with.connections, with.host, with.runtime)) {}

void DesktopBridge::attach(Page page) {
  page_ = std::move(page);
  transport_->attach(true);
}

void DesktopBridge::detach() {
  page_ = {};
  transport_->attach(false);
  integration_->cancel();
}

Task<Json> DesktopBridge::handle(std::string plugin, std::string method, Json options) {
  if (!isCurrent()) throw OfflineError::accountChanged();
  const auto account = with_.accounts.requireAccount();
  if (account.ownerId != authorization_.ownerId) throw OfflineError::accountChanged();
  co_return co_await with_.plugins.call(
      std::move(plugin),
      {std::move(method), std::move(options), {with_.fence, authorization_}, account, integration_});
}

void DesktopBridge::emit(const std::string& plugin, const std::string& event, const Json& data) const {
  if (!isCurrent() || !page_.url || !DesktopPolicy::isLocalOrigin(Url::parse(page_.url()))) return;
  const std::string arguments = Json{plugin, event, data}.dump();
  page_.run("window.__velmorDesktop?.emit(..." + arguments + ")");
}

/// The event may be outdated by now, or another owner's: the vault knows.
Task<> DesktopBridge::emitJob(std::string id) {
  const auto account = with_.accounts.requireAccount();
  if (account.ownerId != authorization_.ownerId) co_return;
  const auto job =
      co_await with_.vault.run([id, account](OfflineVault& vault) { return vault.job(id, account); });
  if (isBridgeVisible(job.resource)) emit("VelmorOffline", "downloadProgress", encodeJSONObject(job));
}

void DesktopBridge::observeEvents() {
  const auto forward = [this]<class Event>(const char* plugin, const char* name, Json (*data)(const Event&)) {
    observers_.push_back(
        observe<Event>([this, plugin, name, data](const Event& event) { emit(plugin, name, data(event)); }));
  };
  forward("VelmorAuth", "sessionChanged", +[](const SessionChanged& event) { return event.session; });
  forward("VelmorRuntime", "deepLink", +[](const DeepLinkArrived& event) { return event.link; });
  forward(
      "VelmorRuntime", "lifecycle",
      +[](const RuntimeLifecycleChanged& event) { return Json{{"isActive", event.isActive}}; });
  forward("VelmorRuntime", "accountChanged", +[](const AccountChanged&) { return Json::object(); });
  forward("VelmorUpdates", "statusChanged", +[](const UpdateStatusChanged& event) { return event.status; });
  forward(
      "Network", "networkStatusChange",
      +[](const NetworkStateChanged& event) { return Json{{"connected", event.connected}}; });
  forward("VelmorSpeech", "dictation", +[](const DictationChanged& event) { return event.state; });
  forward("VelmorSpeech", "playback", +[](const PlaybackChanged& event) { return event.state; });
  forward(
      "VelmorAutomation", "queueRequested", +[](const ComputerUseRequested& event) {
        return Json{{"ownerId", event.ownerId}, {"generation", event.generation}};
      });

  observers_.push_back(observe<OfflineJobChanged>([this](const OfflineJobChanged& event) {
    if (auto id = optionalText(event.job, "id"))
      spawn(shared_from_this(), &DesktopBridge::emitJob, *std::move(id));
  }));
  observers_.push_back(observe<SCCCredentialsChanged>([this](const auto&) {
    emit("VelmorAutomation", "connectionChanged",
         {{"ownerId", authorization_.ownerId}, {"generation", authorization_.generation}});
  }));
  observers_.push_back(observe<SCCRunChanged>([this](const SCCRunChanged& event) {
    // It may be one of an earlier session, whose page is gone.
    if (event.ownerId != authorization_.ownerId || event.generation != authorization_.generation) return;
    emit("VelmorAutomation", "statusChanged",
         {{"run", event.summary}, {"ownerId", event.ownerId}, {"generation", event.generation}});
  }));
  observers_.push_back(observe<SessionLocked>([this](const auto&) { integration_->cancel(); }));
}

}  // namespace velmor
