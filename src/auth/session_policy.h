#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace velmor {

/// The decisions of the authentication service that depend on nothing but their arguments.
struct AuthSessionPolicy {
  /// Where a session read takes its answer from.
  enum class Read { signedOut, rememberedOffline, sdk };

  static Read read(std::optional<bool> networkAvailable, bool locked, bool hasRememberedPrincipal) {
    if (locked) return Read::signedOut;
    if (networkAvailable.value_or(true)) return Read::sdk;
    return hasRememberedPrincipal ? Read::rememberedOffline : Read::signedOut;
  }

  /// Whether work that awaited something may still change the session. The logout lock stops everybody
  /// but the sign-in that is about to open it.
  static bool mayCommit(std::int64_t startedGeneration, std::int64_t currentGeneration, bool locked,
                        bool mutationInProgress, bool holdsMutation) {
    return startedGeneration == currentGeneration && (holdsMutation ? mutationInProgress : !locked);
  }

  /// Whether the session that a caller means is the current one.
  static bool matchesExpected(const std::string& ownerId, std::int64_t generation,
                              const std::optional<std::string>& rememberedOwnerId,
                              std::int64_t currentGeneration) {
    return !ownerId.empty() && rememberedOwnerId == ownerId && generation == currentGeneration;
  }
};

}  // namespace velmor
