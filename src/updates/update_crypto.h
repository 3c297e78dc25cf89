#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include "core/clock.h"
#include "platform/crypto.h"
#include "updates/update_records.h"

struct evp_pkey_st;

/// Pure functions, for any thread. The same key signs catalogs and archives.
namespace velmor::UpdateCrypto {

/// The digest of a file that must be regular, no symbolic link and no larger than `maximumBytes`; otherwise
/// fails with `UpdateFailure`. A file that cannot be read fails with `std::system_error`.
Digest sha256(const std::filesystem::path& file, std::uint64_t maximumBytes);

/// An RSA key of 3,072 bits.
using PublicKey = std::shared_ptr<evp_pkey_st>;

/// Throws `UpdateFailure::configuration` for every other kind of key, and for text in any but the plain form.
PublicKey publicKey(std::string_view pem);
/// "sha256:" and the digest of the key. Fails as `publicKey`.
std::string keyId(std::string_view publicKeyPEM);
/// Throws `UpdateFailure::signature` unless the key signed what has this digest.
void verifySignature(const Digest& digest, std::string_view signatureBase64, const PublicKey& key);

/// What the installation's key signs in each request: its purpose, the installation, the challenge's id and
/// text, and exactly these bytes.
Digest proofDigest(std::string_view purpose, std::string_view installationId, std::string_view challengeId,
                   std::string_view challenge, std::string_view payload);

struct VerifiedCatalog {
  UpdateCatalog catalog;
  /// The hexadecimal digest of the signed bytes, by which two catalogs of one sequence are told apart.
  std::string payloadHash;
};

/// The catalog, if the configured key signed it for this application, environment and channel and all its
/// targets are valid. An older catalog passes: whoever keeps the last sequence refuses it. Throws
/// `UpdateFailure`, and `Json::exception` when the signed bytes are no catalog.
VerifiedCatalog verifyCatalog(const SignedUpdateCatalog& signedCatalog,
                              const UpdateConfiguration& configuration, Clock::Date now);

}  // namespace velmor::UpdateCrypto
