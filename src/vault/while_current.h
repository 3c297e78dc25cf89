#pragma once

#include <memory>
#include <utility>

#include "core/bound.h"
#include "core/notifications.h"
#include "core/outcome.h"
#include "core/spawn.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// For `bound`: holds a step to the account it started for.
struct AccountGuard {
  const MobileAccountCoordinator& accounts;
  OfflineAccount account;
  void requireCurrent() const { accounts.ensureCurrent(account); }
};

/// Awaits the task for as long as its account is the current one. As soon as it is not, the task is
/// cancelled; once it has ended, `OfflineError::accountChanged` is thrown whatever it came to. What the task
/// does right after an await can still come before that: let it ask `ensureCurrent` before it sends or
/// writes.
template <class T>
Task<T> whileCurrent(const MobileAccountCoordinator& accounts, OfflineAccount account, Task<T> task) {
  accounts.ensureCurrent(account);
  Part<T> work([task = std::make_shared<Task<T>>(std::move(task))]() -> Task<T> {
    co_return co_await std::move(*task);
  });
  const auto watch = observe<MobileAccountChanged>([&](const auto&) {
    if (!attempt([&] { accounts.ensureCurrent(account); })) work.cancel();
  });
  const std::stop_callback onCancel(co_await currentStop(), [&] { work.cancel(); });
  const auto ended = [](Running<T> running) -> Task<T> { co_return co_await running.toEnd(); };
  co_return co_await bound(AccountGuard{accounts, account}, ended(work));
}

}  // namespace velmor
