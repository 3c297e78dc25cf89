#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

#include "core/clock.h"
#include "updates/update_state.h"

/// How a release goes from staged to good, or out of use.
namespace velmor::UpdateLaunchPolicy {

/// To be applied once in every process, before anything else: what another build of the application left is
/// void but for the good releases, and a try that nobody confirmed has failed.
void reconcile(UpdatePersistentState& state, const std::string& nativeBuild);

/// Begins the try of the staged release. Throws `incompatible` unless it is the one staged, and not blocked.
void activate(UpdatePersistentState& state, const std::string& releaseId, const std::string& nativeBuild);

/// The next launch will not try the staged release.
void unstage(UpdatePersistentState& state);

/// Gives the pending try to this session, with a new nonce. Throws `unauthorized` for no session.
void bind(UpdatePersistentState& state, const std::string& ownerId, std::int64_t generation,
          const std::optional<std::string>& installationId);

/// Ends the pending try well, and gives it. Throws `staleNonce` when the nonce is not its own.
UpdateLaunchAttempt confirm(UpdatePersistentState& state, const std::string& nonce,
                            const std::string& nativeBuild);

/// The person quits after the page was in front of them for this long. Unless that was time enough to start,
/// also in several launches, the next one begins the pending try anew.
void quit(UpdatePersistentState& state, std::chrono::seconds shown);

/// Ends the pending try, and goes back to the last good release or the build inside the application.
void rollBack(UpdatePersistentState& state);

/// The release is not tried again.
void block(UpdatePersistentState& state, const std::string& releaseId);

/// Keeps a step of the try for the service, if the try belongs to somebody.
void record(UpdatePersistentState& state, const UpdateLaunchAttempt& attempt, const char* type,
            Clock::Date date, std::optional<std::string> reason = {});

}  // namespace velmor::UpdateLaunchPolicy
