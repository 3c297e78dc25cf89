/*
 * Guards the generation and owner of the current session with one mutex, so that a reader on any
 * thread sees both from the same update.
 */
#include "auth/session_fence.h"

#include <utility>

namespace velmor {

void NativeAuthSessionFence::update(std::int64_t generation, std::optional<std::string> ownerId) {
  const std::lock_guard lock(mutex_);
  generation_ = generation;
  owner_ = std::move(ownerId);
}

bool NativeAuthSessionFence::isCurrent(std::int64_t generation, const std::string& ownerId) const {
  const std::lock_guard lock(mutex_);
  return generation == generation_ && owner_ == ownerId;
}

bool NativeAuthSessionFence::isCurrent(std::int64_t generation) const {
  const std::lock_guard lock(mutex_);
  return generation == generation_;
}

bool NativeAuthSessionFence::performIfCurrent(std::int64_t generation,
                                              const std::function<void()>& action) const {
  const std::lock_guard lock(mutex_);
  if (generation != generation_) return false;
  // The mutex is still held, so an `update` on another thread waits until the action ends; a call
  // back into the fence would lock the same mutex twice.
  action();
  return true;
}

std::optional<NativeAuthSessionFence::Authorization> NativeAuthSessionFence::authorization() const {
  const std::lock_guard lock(mutex_);
  if (!owner_) return std::nullopt;
  return Authorization{*owner_, generation_};
}

}  // namespace velmor
