#include "updates/update_launch_policy.h"

#include <algorithm>
#include <utility>

#include "core/dates.h"
#include "core/identifiers.h"
#include "core/text.h"
#include "core/update_failure.h"

namespace velmor::UpdateLaunchPolicy {
namespace {

/// By then a page has started, and who sees none hardly waits longer.
constexpr std::chrono::seconds kTimeToJudge{10};

void require(bool holds, UpdateFailure::Kind otherwise) {
  if (!holds) throw UpdateFailure(otherwise);
}

template <class List>
void keepLast(List& list, std::size_t count) {
  if (list.size() > count) list.erase(list.begin(), list.end() - static_cast<std::ptrdiff_t>(count));
}

}  // namespace

void reconcile(UpdatePersistentState& state, const std::string& nativeBuild) {
  if (state.nativeBuild != nativeBuild) {
    state = {.nativeBuild = nativeBuild,
             .lastGood = std::move(state.lastGood),
             .previousGood = std::move(state.previousGood),
             .events = std::move(state.events)};
  } else if (state.pending) {
    rollBack(state);
  }
}

void activate(UpdatePersistentState& state, const std::string& releaseId, const std::string& nativeBuild) {
  require(state.staged == releaseId && std::ranges::count(state.blocked, releaseId) == 0 &&
              isSha256Hex(releaseId),
          UpdateFailure::Kind::incompatible);
  auto attempt = std::exchange(state.stagedBinding, std::nullopt).value_or(UpdateLaunchAttempt());
  attempt.releaseId = releaseId;
  attempt.nonce = newUuid();
  attempt.nativeBuild = nativeBuild;
  state.pending = std::move(attempt);
  state.previousGood = state.lastGood;
  state.active = releaseId;
  state.staged.reset();
}

void unstage(UpdatePersistentState& state) {
  state.staged.reset();
  state.stagedBinding.reset();
}

void bind(UpdatePersistentState& state, const std::string& ownerId, std::int64_t generation,
          const std::optional<std::string>& installationId) {
  require(!ownerId.empty() && generation >= 0, UpdateFailure::Kind::unauthorized);
  if (!state.pending) return;
  state.pending->nonce = newUuid();
  state.pending->ownerId = ownerId;
  state.pending->authGeneration = generation;
  if (installationId) state.pending->installationId = installationId;
}

UpdateLaunchAttempt confirm(UpdatePersistentState& state, const std::string& nonce,
                            const std::string& nativeBuild) {
  require(state.pending && state.pending->nonce == nonce && state.active == state.pending->releaseId &&
              state.pending->nativeBuild == nativeBuild,
          UpdateFailure::Kind::staleNonce);
  auto attempt = *std::exchange(state.pending, std::nullopt);
  state.lastGood = attempt.releaseId;
  state.lastFailure.reset();
  return attempt;
}

void quit(UpdatePersistentState& state, std::chrono::seconds shown) {
  if (!state.pending) return;
  auto tried = *state.pending;
  tried.secondsShown = tried.secondsShown.value_or(0) + shown.count();
  if (tried.secondsShown >= kTimeToJudge.count()) return;
  state.active = state.lastGood;
  state.pending.reset();
  if (state.staged) return;  // A newer one.
  state.staged = tried.releaseId;
  state.stagedBinding = std::move(tried);
}

void rollBack(UpdatePersistentState& state) {
  block(state, std::exchange(state.pending, std::nullopt).value().releaseId);
  state.active = state.lastGood;
  state.lastFailure = UpdateFailure(UpdateFailure::Kind::startupFailed).name();
}

void block(UpdatePersistentState& state, const std::string& releaseId) {
  // It may have been good until the application changed: going back to it would fail for ever.
  if (state.lastGood == releaseId) state.lastGood.reset();
  if (std::ranges::count(state.blocked, releaseId) == 0) state.blocked.push_back(releaseId);
  keepLast(state.blocked, state.kMostBlocked);
}

void record(UpdatePersistentState& state, const UpdateLaunchAttempt& attempt, const char* type,
            Clock::Date date, std::optional<std::string> reason) {
  if (!attempt.ownerId || !attempt.authGeneration || !attempt.installationId) return;
  state.events.push_back({.id = asciiLowerCased(newUuid()),
                          .type = type,
                          .releaseId = attempt.releaseId,
                          .occurredAt = isoText(date),
                          .reason = std::move(reason),
                          .ownerId = *attempt.ownerId,
                          .authGeneration = *attempt.authGeneration,
                          .installationId = *attempt.installationId,
                          .nativeBuild = attempt.nativeBuild});
  keepLast(state.events, state.kMostEvents);
}

}  // namespace velmor::UpdateLaunchPolicy
