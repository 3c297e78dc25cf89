#include <algorithm>
#include <utility>

#include "core/notifications.h"
#include "core/record_json.h"
#include "core/update_failure.h"
#include "updates/native_updates.h"
#include "updates/update_check.h"
#include "updates/update_launch_policy.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

constexpr auto kTick = 1s;
/// A program that stood still was not seen by anybody.
constexpr Clock::Duration kLongestTick = 2s;
constexpr auto kTimeToStart = 60s;

Task<std::optional<std::string>> installationId(UpdateKeychain keychain) {
  const auto item = co_await outcome(keychain.load("installation"));
  if (!item.succeeded() || !item.value()) co_return std::nullopt;
  try {
    co_return fromJson<UpdateInstallationIdentity>(parseJson(textOf(*item.value()))).installationId;
  } catch (const Json::exception&) {
    co_return std::nullopt;
  }
}

}  // namespace

bool NativeUpdates::isOnTrial() const { return delivery_ && delivery_->ledger.state().pending.has_value(); }

Task<> NativeUpdates::recordLaunchAttempt(std::string ownerId, std::int64_t generation) {
  if (!isOnTrial()) co_return;
  const auto installation = co_await installationId(delivery_->keychain);
  co_await stopIfCancelled();
  const auto before = delivery_->ledger.state().pending;
  // Unsaved, the earlier nonce stays good.
  co_await outcome(delivery_->ledger.change([=, this](UpdatePersistentState& state) {
    UpdateLaunchPolicy::bind(state, ownerId, generation, installation);
    if (state.pending) UpdateLaunchPolicy::record(state, *state.pending, "activate", delivery_->clock.date());
  }));
  // A page that ends and begins again and again does not get more time for it.
  const bool isSameSession = before && before->ownerId == ownerId && before->authGeneration == generation;
  if (!isSameSession || !healthWatch_.runs()) {
    if (!isSameSession) healthElapsed_ = {};
    lastHealthTick_ = delivery_->clock.now();
    healthWatch_ = spawn([this]() -> Task<> { co_await watchHealth(); });
  }
}

Task<> NativeUpdates::watchHealth() {
  while (isOnTrial()) {
    co_await delivery_->clock.sleep(kTick);
    countForeground();
    if (healthElapsed_ < kTimeToStart) continue;
    co_await rollBack();
    notify(UpdateRollbackRequired{});
  }
}

void NativeUpdates::countForeground() {
  const auto now = delivery_->clock.now();
  // Before there is a page to watch, no time counts.
  if (foreground_ && healthWatch_.runs()) {
    healthElapsed_ += std::clamp(now - lastHealthTick_, Clock::Duration(), kLongestTick);
  }
  lastHealthTick_ = now;
}

bool NativeUpdates::pageFailed() {
  if (!isOnTrial()) return false;
  healthWatch_ = spawn([this]() -> Task<> {
    co_await rollBack();
    notify(UpdateRollbackRequired{});
  });
  return true;
}

Task<> NativeUpdates::quit() {
  if (!delivery_) co_return;
  // It could still begin a try, and the next launch would take that for a failed one.
  choosing_.cancel();
  // Without asking whether there is a try: one may just be on its way to the disk.
  co_await delivery_->ledger.changeAnyway([this](UpdatePersistentState& state) {
    UpdateLaunchPolicy::quit(state, std::chrono::floor<std::chrono::seconds>(healthElapsed_));
  });
}

Task<> NativeUpdates::rollBack() {
  co_await delivery_->ledger.changeAnyway([this](UpdatePersistentState& state) {
    // It may have been confirmed a moment ago.
    if (!state.pending) return;
    UpdateLaunchPolicy::record(state, *state.pending, "rolled_back", delivery_->clock.date(),
                               "STARTUP_TIMEOUT");
    UpdateLaunchPolicy::rollBack(state);
  });
  select(delivery_->ledger.state().active);
}

Task<> NativeUpdates::confirmLaunch(std::string nonce) {
  if (!delivery_) throw UpdateFailure(UpdateFailure::Kind::staleNonce);
  co_await delivery_->ledger.change([this, nonce](UpdatePersistentState& state) {
    const auto attempt = UpdateLaunchPolicy::confirm(state, nonce, nativeBuild_);
    UpdateLaunchPolicy::record(state, attempt, "healthy", delivery_->clock.date());
  });
  healthWatch_.cancel();
  setState(settledState());
  spawn([this]() -> Task<> { co_await outcome(uploadEvents()); });
}

Task<> NativeUpdates::uploadEvents() {
  const auto authorization = co_await delivery_->http.authorization();
  const auto installation = co_await delivery_->installation.identity();
  co_await uploadPendingEvents(delivery_->http, delivery_->ledger, authorization,
                               installation.installationId);
}

}  // namespace velmor
