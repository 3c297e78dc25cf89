#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "core/bytes.h"
#include "core/task.h"
#include "platform/crypto.h"

namespace velmor {

/// As what the update service knows this installation.
struct UpdateInstallationIdentity {
  std::string installationId;
  /// Names the key with which this installation signs.
  std::string keyId;
  std::optional<std::string> registeredOwnerId;
  std::optional<std::int64_t> registeredGeneration;
  /// Whether the service may have seen the public key already.
  std::optional<bool> wasAttested;
  bool operator==(const UpdateInstallationIdentity&) const = default;
};

/// Knows the identity of this installation and proves that it holds its key. Main loop only; calls made at
/// the same time are done one after another. Failures are `UpdateFailure`: `configuration` when the keyring
/// gives no answer, `nativeKeyUnavailable` when the identity and its key no longer belong together.
class UpdateInstallationProvider {
 public:
  virtual ~UpdateInstallationProvider() = default;

  /// Made on first use.
  virtual Task<UpdateInstallationIdentity> identity() = 0;
  /// A proof that holds the public key too. `keyId` is that of the identity.
  virtual Task<Bytes> attestation(std::string keyId, Digest digest) = 0;
  virtual Task<Bytes> assertion(std::string keyId, Digest digest) = 0;
  /// Each proof has a higher count than the one before; from now on it is also higher than `least`.
  virtual Task<> raiseCounter(std::int64_t least) = 0;

  virtual Task<> markRegistered(std::string ownerId, std::int64_t generation) = 0;
  virtual Task<> markAttested() = 0;
  /// The next registration begins afresh, with a new identity if the old one does not fit its key.
  virtual Task<> resetAttestation() = 0;
};

}  // namespace velmor
