#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <utility>

#include "core/single_flight.h"
#include "core/turns.h"
#include "core/worker.h"
#include "updates/update_keychain.h"
#include "updates/update_store.h"

namespace velmor {

/// The state of updates in memory, and the store that keeps it. Main loop only; outlives its tasks.
class UpdateLedger {
 public:
  UpdateLedger(std::filesystem::path root, UpdateKeychain keychain, Clock& clock = Clock::system(),
               Files& files = Files::system())
      : root_(std::move(root)), keychain_(keychain), clock_(clock), files_(files) {}

  /// Whether anything was ever saved.
  bool exists() const { return std::filesystem::exists(UpdateStore::stateIn(root_)); }

  /// Reads the state and settles what earlier processes have left in it; once is enough. A state that cannot
  /// be believed gives way to an empty one. Fails when the keyring or the disk gives no answer, and changes
  /// nothing then.
  Task<> open(std::string nativeBuild);
  /// Empty before `open`.
  const UpdatePersistentState& state() const { return state_; }

  std::filesystem::path releaseFolder(const std::string& releaseId) const {
    return UpdateStore::releasesIn(root_) / releaseId;
  }

  using Change = std::function<void(UpdatePersistentState&)>;
  /// Makes a change that counts from when it is on disk. What `change` throws leaves everything as it was.
  Task<> change(Change change);
  /// The same, but for this process it counts even if it cannot be saved.
  Task<> changeAnyway(Change change);

  /// For the releases. Only after `open`.
  template <class Call>
  [[clang::coro_wrapper]] auto run(Call call) {
    return store_->run(std::move(call));
  }

 private:
  Task<> load(std::string nativeBuild);

  std::filesystem::path root_;
  UpdateKeychain keychain_;
  Clock& clock_;
  Files& files_;
  UpdatePersistentState state_;
  std::optional<Isolated<UpdateStore>> store_;
  SingleFlight<> opening_;
  Turns turns_;
};

}  // namespace velmor
