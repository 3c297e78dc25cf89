#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "core/json.h"
#include "identity/credentials.h"

namespace velmor {

/// The session as seen at one moment. "offline" is a remembered user without tokens and is not signed in.
struct NativeSessionSnapshot {
  std::string state = "signedOut";  // "signedIn", "signedOut" or "offline"
  std::optional<NativePrincipal> principal;
  std::optional<std::string> accessToken;
  std::optional<std::string> idToken;
  std::optional<std::string> identityId;
  std::optional<NativeCredentials> credentials;
  std::int64_t generation = 0;
  bool operator==(const NativeSessionSnapshot&) const = default;
  /// The form for the page; absent values are left out.
  Json payload() const;
};

/// What ended a session.
enum class SessionEnd { byPerson, byService, accountClosed };

/// The session changed; `session` is its form for the page.
struct SessionChanged {
  Json session;
};
/// The session was ended on this device.
struct SessionLocked {};

/// Announces each new snapshot once.
class NativeSessionChanges {
 public:
  void publish(const NativeSessionSnapshot& snapshot);

 private:
  std::optional<NativeSessionSnapshot> previous_;
};

}  // namespace velmor
