#include <utility>

#include "core/identifiers.h"
#include "core/offline_error.h"
#include "core/update_failure.h"
#include "platform/files.h"
#include "platform/http_failure.h"
#include "updates/native_updates.h"
#include "updates/update_check.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

constexpr auto kSpacing = 30s;

/// What the status tells of a failed check.
std::string reasonFor(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const UpdateFailure& known) {
    return std::string(known.name());
  } catch (const OfflineError& download) {
    return download.kind() == OfflineError::Kind::capacity ? "capacity" : "transient";
  } catch (const std::system_error& disk) {
    return isDiskFull(disk) ? "capacity" : "transient";
  } catch (const Cancelled&) {
    return "cancelled";
  } catch (...) {
    return "transient";
  }
}

bool isLostNetwork(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const HttpFailure& lost) {
    return lost.isLostNetwork();
  } catch (...) {
    return false;
  }
}

/// Changes only when the date is set, as most computers do by themselves once a network is there.
Clock::Duration dateSetting(const Clock& clock) {
  return clock.date().time_since_epoch() - clock.now().time_since_epoch();
}

}  // namespace

Task<Json> NativeUpdates::checkForUpdate(std::optional<NativeAuthSessionFence::Authorization> caller,
                                         bool automatic) {
  if (!delivery_ || (!automatic && caller && !delivery_->fence.isCurrent(*caller))) co_return status();
  if (!automatic && mayCheck()) {
    co_await outcome(delivery_->unlockKeyring());
    // What failed without the keyring need not wait: the person may just have unlocked it.
    if (delivery_->ledger.state().lastFailure == "configuration") lastCheck_.reset();
  }
  if (automatic) caller.reset();
  bool joinedCancelled = true;
  while (joinedCancelled) {
    const auto check = startCheck(caller);
    if (!check) break;
    joinedCancelled = check->search.cancelled();
    co_await check->whole;
  }
  co_return status();
}

bool NativeUpdates::mayCheck() const {
  return networkAvailable_ && foreground_ && delivery_->runtime.isReady();
}

std::optional<NativeUpdates::Check> NativeUpdates::startCheck(
    const std::optional<NativeAuthSessionFence::Authorization>& caller) {
  if (check_) return check_;
  const auto now = delivery_->clock.now();
  if (!mayCheck() || (lastCheck_ && now - *lastCheck_ < kSpacing)) return std::nullopt;
  lastCheck_ = now;
  const auto searching = spawn([this, caller]() -> Task<> { co_await search(caller); });
  check_ = {.search = searching,
            .whole = spawn([this, searching]() -> Task<> { co_await finish(searching); })};
  return check_;
}

Task<> NativeUpdates::search(std::optional<NativeAuthSessionFence::Authorization> caller) {
  co_await delivery_->ledger.open(nativeBuild_);

  const auto active = selected_ != embedded_ ? selected_->filename().string() : embeddedRelease_;
  UpdateCheck check({.configuration = delivery_->configuration,
                     .http = delivery_->http,
                     .ledger = delivery_->ledger,
                     .keychain = delivery_->keychain,
                     .clock = delivery_->clock,
                     .onState = [this](const char* name) { setState(name); }},
                    nativeBuild_, isSha256Hex(active) ? std::optional(active) : std::nullopt);
  co_await check.run(std::move(caller));
}

/// Not cancelled with the search, because the outcome is to be told all the same.
Task<> NativeUpdates::finish(Running<> search) {
  const auto date = dateSetting(delivery_->clock);
  const auto result = co_await outcome([](Running<> task) -> Task<> { co_await task.toEnd(); }(search));
  const auto reason = result.succeeded() ? std::nullopt : std::optional(reasonFor(result.failure()));
  if (delivery_->ledger.state().lastFailure != reason) {
    co_await delivery_->ledger.changeAnyway(
        [reason](UpdatePersistentState& state) { state.lastFailure = reason; });
  }
  check_.reset();
  setState(reason ? "available" : settledState());
  tryAgain(reason, result.failure(), date);
}

/// Otherwise an update that was cut off would wait until the person leaves the program and comes back. While
/// nobody answers, nothing tells when somebody does; a service in trouble gets time, and so does the keyring,
/// whose time limit runs on while the computer sleeps.
void NativeUpdates::tryAgain(const std::optional<std::string>& reason, const std::exception_ptr& failure,
                             Clock::Duration date) {
  if (reason == "transient" || reason == "transport" || reason == "configuration") {
    const auto pause = isLostNetwork(failure) ? kSpacing : pause_.next();
    nextCheck_ = spawn([this, pause]() -> Task<> {
      co_await delivery_->clock.sleep(pause);
      checkUnasked();
    });
    return;
  }
  pause_.reset();
  nextCheck_.cancel();  // It may still wait for the date to be set.
  // With a wrong date, what the service has just given may look expired.
  if (reason != "invalidAttestation" && reason != "expired") return;
  nextCheck_ = spawn([this, date]() -> Task<> {
    do {
      co_await delivery_->clock.sleep(kSpacing);
    } while (std::chrono::abs(dateSetting(delivery_->clock) - date) < 1s);
    checkUnasked();
  });
}

void NativeUpdates::cancelCheck() {
  if (check_) check_->search.cancel();
  lastCheck_.reset();
}

void NativeUpdates::sessionEnded(const std::optional<std::string>& ownerId, std::int64_t generation) {
  cancelCheck();
  // No page runs that could confirm its start; the next one has the whole time again.
  healthWatch_.cancel();
  healthElapsed_ = {};
  if (!delivery_) return;
  if (auto context = delivery_->removalContexts.take(ownerId, generation)) {
    spawnLasting([&http = delivery_->http, context = std::move(*context)]() -> Task<> {
      co_await http.removeInstallation(context);
    });
  }
}

void NativeUpdates::setForeground(bool active) {
  if (delivery_) countForeground();
  foreground_ = active;
  if (active) checkUnasked();
}

void NativeUpdates::setNetworkAvailable(bool available) {
  if (std::exchange(networkAvailable_, available) != available && available) checkUnasked();
}

void NativeUpdates::checkUnasked() {
  if (delivery_) spawn([this]() -> Task<> { co_await checkForUpdate({}, true); });
}

}  // namespace velmor
