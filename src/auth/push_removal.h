#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "core/task.h"
#include "platform/http.h"

namespace velmor {

/// The last ID token that was verified, and for which session.
struct NativePushRemovalAuthorization {
  std::string ownerId;
  std::int64_t generation = 0;
  std::string idToken;
};

struct NativePushRemovalContext {
  std::string installationId;
  NativePushRemovalAuthorization authorization;
};

/// Asks the service to push nothing more to a device whose user has left.
struct NativePushRemoval {
  /// None when there is no well-formed installation or no token of the session that ends.
  static std::optional<NativePushRemovalContext> context(
      const std::optional<std::string>& installationId,
      const std::optional<NativePushRemovalAuthorization>& authorization, const std::string& ownerId,
      std::int64_t generation);
  /// Best effort, for five seconds at most. Never fails.
  static Task<> remove(NativePushRemovalContext context, HttpClient http);
};

}  // namespace velmor
