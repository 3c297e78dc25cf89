#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/decimal_number.h"
#include "updates/update_records.h"

/// What the program remembers of web builds. FORMAT.md tells how it lies on disk.
namespace velmor {

/// The number of a build of the application; 0 for a text that is none.
inline std::int64_t buildNumber(const std::string& nativeBuild) {
  return decimalNumber(nativeBuild).value_or(0);
}

/// One try to run a release, which its page confirms by the nonce.
struct UpdateLaunchAttempt {
  std::string releaseId;
  std::string nonce;
  std::string nativeBuild;
  std::optional<std::string> ownerId;
  std::optional<std::int64_t> authGeneration;
  std::optional<std::string> installationId;
  /// For how long its page was in front of the person in earlier launches, which they ended before it was
  /// confirmed.
  std::optional<std::int64_t> secondsShown;
};

struct UpdatePersistentState {
  static constexpr std::size_t kMostBlocked = 128;
  static constexpr std::size_t kMostEvents = 256;

  /// The build of the application that wrote it.
  std::string nativeBuild;
  /// The release that launches use.
  std::optional<std::string> active;
  /// The last one whose page confirmed its start, and the one before.
  std::optional<std::string> lastGood;
  std::optional<std::string> previousGood;
  /// Waits for the next launch, bound to the session that fetched it.
  std::optional<std::string> staged;
  std::optional<UpdateLaunchAttempt> stagedBinding;
  /// The try that still waits for its confirmation.
  std::optional<UpdateLaunchAttempt> pending;
  /// Releases that failed to start, the latest last.
  std::vector<std::string> blocked;
  /// What the service is still to hear.
  std::vector<UpdateEvent> events;
  std::optional<std::string> lastFailure;
};

/// Lies in the folder of a release and says what it was checked against.
struct UpdateReceipt {
  UpdateTarget target;
  std::string verifiedAt;
  /// Names the key that had signed it.
  std::string keyId;
};

}  // namespace velmor
