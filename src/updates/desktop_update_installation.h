#pragma once

#include <functional>

#include "core/json.h"
#include "core/turns.h"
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
  Task<> markRegistered(std::string ownerId, std::int64_t generation) override;
  Task<> markAttested() override;
  Task<> resetAttestation() override;

  /// What an administrator needs to approve this installation for updates; holds no secret.
  Task<Json> enrollmentRecord();

 private:
  UpdateKeychain keychain_;
  Turns turns_;
};

}  // namespace velmor
