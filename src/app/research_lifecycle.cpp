#include "app/research_lifecycle.h"

#include "auth/session.h"
#include "platform/network_state.h"
#include "platform/sleep.h"
#include "research/scc_credential_store.h"

namespace velmor {

ResearchLifecycle::ResearchLifecycle(RunServices& runs, SCCRunBrowser& browser) {
  observers_.push_back(observe<SystemWillSleep>([&runs](const auto&) { runs.suspension.suspend(); }));
  // It may have gone on since, or heard of no sleep, and its pages have lost their connections.
  observers_.push_back(observe<SystemDidWake>([&runs](const auto&) { runs.suspension.suspend(); }));
  observers_.push_back(observe<NetworkStateChanged>([&runs](const auto& event) {
    if (!event.connected) runs.suspension.suspend();
  }));
  observers_.push_back(observe<SessionLocked>([&runs, &browser](const auto&) {
    runs.suspension.suspendAndReset();
    browser.reset();
  }));
  observers_.push_back(observe<MobileAccountChanged>([&runs, &browser](const auto&) {
    runs.store.accountChanged();
    browser.resetIfAccountChanged();
  }));
  observers_.push_back(observe<SCCCredentialsChanged>([&runs, &browser](const auto& change) {
    runs.suspension.suspend();
    browser.connectionSettingsChanged();
    if (change.isSaved) runs.activity.hasNewLogin = true;
  }));
}

}  // namespace velmor
