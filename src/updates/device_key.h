#pragma once

#include "core/bytes.h"
#include "platform/crypto.h"

namespace velmor {

/// A signing key on the curve P-256, known by its secret number. Failures of the library are
/// `std::runtime_error`.
class DeviceKey {
 public:
  /// Throws `std::invalid_argument` unless these 32 bytes are a number that can be a key.
  explicit DeviceKey(ByteView secret);
  static DeviceKey random();

  ByteView secret() const { return secret_.bytes(); }
  /// The point on the curve, uncompressed: 65 bytes.
  const Bytes& publicKey() const { return publicKey_; }
  /// An ECDSA signature over the SHA-256 of the message, in DER.
  Bytes sign(ByteView message) const;

 private:
  SymmetricKey secret_;
  Bytes publicKey_;
};

}  // namespace velmor
