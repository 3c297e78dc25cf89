/*
 * Keeps a proof for each owner who signs in, has the service register it, and later asks with it
 * whether the account was erased. Events start the work: a sign-in leads to registerOwner(),
 * regained focus or network to check(), which walks through the stored proofs and ends with
 * registerOwner(). Proofs are read afresh after waiting on the service, because they may have
 * changed meanwhile. `registering_` and `checking_` stop the same work from running twice at once.
 */
#include "account/erasure_monitor.h"

#include <utility>

#include "auth/session.h"
#include "core/native_runtime.h"
#include "platform/network_state.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

constexpr auto kBetweenRegistrations = 24h;
constexpr auto kBetweenChecks = 60s;
/// Nobody has signed in with the account here for so long that there is nothing left to look after.
constexpr auto kForgotten = 731 * 24h;

// Returns false when the owner has no proof, so change() then saves nothing. The id is copied, as
// the step runs after the caller has moved on.
std::function<bool(ErasureProofs::All&)> without(const std::string& owner) {
  return [owner](ErasureProofs::All& all) { return all.erase(owner) > 0; };
}

}  // namespace

void NativeErasureMonitor::start() {
  // A second call would otherwise double every reaction.
  if (!observers_.empty()) return;
  const auto run = [](const auto& task) { spawn([task]() -> Task<> { co_await outcome(task()); }); };
  observers_.push_back(observe<AccountErased>([this, run](const AccountErased& event) {
    // The owner's id is copied out, since `event` is only a reference and the task may outlast it.
    run([this, owner = event.ownerId]() -> Task<> { co_await proofs_.change(without(owner)); });
  }));
  observers_.push_back(observe<SessionChanged>([this, run](const SessionChanged& event) {
    if (optionalText(event.session, "state") == "signedIn")
      run([this]() -> Task<> { co_await registerOwner(); });
  }));
  observers_.push_back(observe<RuntimeLifecycleChanged>([this, run](const RuntimeLifecycleChanged& event) {
    if (event.isActive) run([this]() -> Task<> { co_await check(false); });
  }));
  observers_.push_back(observe<NetworkStateChanged>([this, run](const NetworkStateChanged& event) {
    // Forced, because a check made moments ago may have failed for want of a network. Regained
    // focus above gets no such exemption.
    if (event.connected) run([this]() -> Task<> { co_await check(true); });
  }));
}

Task<> NativeErasureMonitor::registerOwner() {
  const auto owner = with_.fence.authorization();
  // insert() reports false while a registration for the same owner is under way, and the second
  // one ends here.
  if (!owner || !registering_.insert(owner->ownerId).second) co_return;
  (void)co_await outcome(registerProof(*owner));
  registering_.erase(owner->ownerId);
}

Task<> NativeErasureMonitor::registerProof(NativeAuthSessionFence::Authorization owner) {
  const auto now = with_.clock.date();
  std::optional<std::string> proof;
  // Kept before the service hears of it: a proof that only the service knew would be of no use.
  co_await proofs_.change([&](ErasureProofs::All& all) {
    const auto [entry, isNew] = all.try_emplace(owner.ownerId);
    if (isNew) entry->second = ErasureProof::random(now);
    const auto& renewed = entry->second.renewed;
    if (!renewed || now - *renewed >= kBetweenRegistrations) proof = entry->second.proof;
    // An existing entry was only read, so only a new one needs saving.
    return isNew;
  });
  if (!proof) co_return;
  const auto answer =
      co_await with_.http.post("/profile?action=register-erasure-check", {{"proof", *proof}}, owner);
  if (optionalFlag(answer, "registered") != true) co_return;
  co_await proofs_.change([&](ErasureProofs::All& all) {
    const auto entry = all.find(owner.ownerId);
    // The proof may have been dropped or replaced during the request. The confirmation counts only
    // for the one that was sent.
    if (entry == all.end() || entry->second.proof != proof) return false;
    entry->second.renewed = now;
    return true;
  });
}

Task<> NativeErasureMonitor::check(bool force) {
  const auto now = with_.clock.now();
  const bool isTooSoon = !force && lastCheck_ && now - *lastCheck_ < kBetweenChecks;
  if (checking_ || isTooSoon) co_return;
  checking_ = true;
  // Set before the outcome is known, so a failed check also uses up the 60 seconds.
  lastCheck_ = now;
  (void)co_await outcome(checkAll());
  checking_ = false;
}

Task<> NativeErasureMonitor::checkAll() {
  const auto all = co_await proofs_.load();
  // Each owner has an outcome of their own, so that one failure doesn't keep the rest from being
  // asked after.
  for (const auto& [owner, known] : all) (void)co_await outcome(checkOne(owner, known));
  co_await registerOwner();
}

Task<> NativeErasureMonitor::checkOne(std::string owner, ErasureProof known) {
  if (co_await with_.http.erasureStatus(known.proof)) {
    // Another proof would belong to somebody who has signed in anew meanwhile.
    const auto all = co_await proofs_.load();
    const auto entry = all.find(owner);
    if (entry == all.end() || entry->second.proof != known.proof) co_return;
    // The proof goes last: if erase() fails, it is still there for the next check.
    co_await with_.erase(owner);
    co_await proofs_.change(without(owner));
  } else if (with_.clock.date() - known.renewed.value_or(known.created) > kForgotten) {
    co_await proofs_.change(without(owner));
  }
}

}  // namespace velmor
