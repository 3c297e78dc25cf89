#pragma once

#include <functional>
#include <optional>

#include "core/json.h"
#include "core/turns.h"
#include "updates/device_key.h"
#include "updates/update_installation.h"
#include "updates/update_keychain.h"

namespace velmor {

/// This installation, with a signing key and a counter of its proofs in the keyring. All of them are made on
/// first use. It keeps nothing in memory.
class DesktopUpdateInstallation : public UpdateInstallationProvider {
 public:
  explicit DesktopUpdateInstallation(UpdateKeychain keychain) : keychain_(keychain) {}

  Task<UpdateInstallationIdentity> identity() override;
  Task<Bytes> attestation(std::string keyId, Digest digest) override;
  Task<Bytes> assertion(std::string keyId, Digest digest) override;
  Task<> raiseCounter(std::int64_t least) override;
  Task<> markRegistered(std::string ownerId, std::int64_t generation) override;
  Task<> markAttested() override;
  Task<> resetAttestation() override;

  /// What an administrator needs to approve this installation for updates; holds no secret.
  Task<Json> enrollmentRecord();

 private:
  // These run within a turn of whoever calls them.
  Task<DeviceKey> key();
  Task<DeviceKey> newKey();
  Task<std::optional<UpdateInstallationIdentity>> fittingIdentity(const DeviceKey& key);
  Task<UpdateInstallationIdentity> identityOf(const DeviceKey& key);
  Task<> save(UpdateInstallationIdentity identity);
  Task<std::int64_t> counter();
  Task<std::int64_t> nextCounter();

  Task<Bytes> proof(std::string keyId, Digest digest, bool withPublicKey);
  Task<> change(std::function<void(UpdateInstallationIdentity&)> change);

  UpdateKeychain keychain_;
  Turns turns_;
};

}  // namespace velmor
