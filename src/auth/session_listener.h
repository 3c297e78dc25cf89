#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "core/task.h"

namespace velmor {

/// What the session tells the rooms that come after it. None of these may wait for the session.
class SessionListener {
 public:
  virtual ~SessionListener() = default;

  /// A sign-in has started: what still runs for the session before it must stop.
  virtual void signInBegan() = 0;
  /// The session with this owner, if any, and generation has ended on this device.
  virtual void sessionEnded(std::optional<std::string> ownerId, std::int64_t generation) = 0;
  /// Removes all that this device keeps of an owner, who is named by the digest `sha256Hex(ownerId)`. Called
  /// again, also at the next launch, until it succeeds.
  virtual Task<> removeAccount(std::string digest) = 0;
};

}  // namespace velmor
