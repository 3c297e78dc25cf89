#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>

#include "core/offline_error.h"

namespace velmor {

/// Who owns the current session, for everybody who must know without waiting. Only the authentication
/// service moves it. Work that belongs to a user takes the authorization first and asks `isCurrent` after
/// each await and before it answers or shows anything. Callable from any thread.
class NativeAuthSessionFence {
 public:
  struct Authorization {
    std::string ownerId;
    std::int64_t generation = 0;
    bool operator==(const Authorization&) const = default;
  };

  void update(std::int64_t generation, std::optional<std::string> ownerId);

  bool isCurrent(std::int64_t generation, const std::string& ownerId) const;
  bool isCurrent(const Authorization& authorization) const {
    return isCurrent(authorization.generation, authorization.ownerId);
  }
  /// Whatever the owner, also none.
  bool isCurrent(std::int64_t generation) const;

  /// Runs a short action that no session change can interrupt, if the generation is current. The action
  /// must not call the fence.
  bool performIfCurrent(std::int64_t generation, const std::function<void()>& action) const;

  /// None while nobody is signed in.
  std::optional<Authorization> authorization() const;

 private:
  mutable std::mutex mutex_;
  std::int64_t generation_ = 0;
  std::optional<std::string> owner_;
};

/// For `bound`: holds a step to the session it started in.
struct SessionGuard {
  const NativeAuthSessionFence& fence;
  NativeAuthSessionFence::Authorization authorization;
  void requireCurrent() const {
    if (!fence.isCurrent(authorization)) throw OfflineError::accountChanged();
  }
};

}  // namespace velmor
