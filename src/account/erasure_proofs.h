#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "core/clock.h"
#include "core/task.h"
#include "core/turns.h"
#include "platform/keyring.h"

namespace velmor {

/// By which the service tells, without a session, whether an account was erased.
struct ErasureProof {
  std::string proof;
  /// When the service last confirmed that it knows the proof.
  std::optional<Clock::Date> renewed;
  Clock::Date created;

  static ErasureProof random(Clock::Date now);
};

/// The proof of every owner who has signed in on this computer, by their id, in one item of the keyring. All
/// calls fail while the keyring gives no answer, and when the item can't be read; it is then left alone.
class ErasureProofs {
 public:
  using All = std::map<std::string, ErasureProof>;

  explicit ErasureProofs(OfflineKeyStore& keys) : keys_(keys) {}

  Task<All> load();
  /// Reads, changes and saves in one step, which no other change can come between. Nothing is saved unless
  /// `step` returns true.
  Task<> change(std::function<bool(All&)> step);

 private:
  Task<All> read();

  OfflineKeyStore& keys_;
  Turns turns_;
};

}  // namespace velmor
