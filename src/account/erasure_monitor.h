#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "account/erasure_proofs.h"
#include "auth/billing_http.h"
#include "auth/session_fence.h"
#include "core/notifications.h"

namespace velmor {

/// Finds out that the service has erased an account, whoever is signed in here, and removes what this
/// computer keeps of it. Works in the background: what fails is tried again at the next occasion, and nothing
/// is removed while the service does not answer. Main loop only. Lives until its last task has ended.
class NativeErasureMonitor {
 public:
  struct Collaborators {
    NativeBillingHTTP& http;
    /// Must never ask the person for anything.
    OfflineKeyStore& keys;
    const NativeAuthSessionFence& fence;
    Clock& clock;
    /// Removes all of an owner from this computer; what it can't do now it does later.
    AsyncFunction<void(std::string ownerId)> erase;
  };

  explicit NativeErasureMonitor(Collaborators with) : with_(std::move(with)), proofs_(with_.keys) {}

  /// From now on it checks when the network or the person comes back, and registers whoever signs in.
  void start();
  /// Lets the service know by which proof to recognise the account that is signed in. Once a day at most.
  Task<> registerOwner();
  /// Asks after every account that was ever signed in here; once a minute at most, unless `force` is set.
  Task<> check(bool force);

 private:
  Task<> registerProof(NativeAuthSessionFence::Authorization owner);
  Task<> checkAll();
  Task<> checkOne(std::string owner, ErasureProof known);

  Collaborators with_;
  ErasureProofs proofs_;
  std::set<std::string> registering_;
  bool checking_ = false;
  std::optional<Clock::Instant> lastCheck_;
  std::vector<Observer> observers_;
};

}  // namespace velmor
