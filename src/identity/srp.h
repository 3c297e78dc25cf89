#pragma once

#include <openssl/bn.h>

#include <string>

#include "core/bytes.h"
#include "core/clock.h"
#include "platform/gobject.h"

namespace velmor {

/// The client's half of the identity provider's password exchange, SRP-6a in a group of 3072 bits: it
/// proves that the person knows the password without sending it. One object serves one sign-in.
class SrpExchange {
 public:
  /// With a fresh secret.
  SrpExchange();
  explicit SrpExchange(ByteView secret);

  /// The public value that opens the exchange, in hexadecimal.
  std::string publicValue() const;

  /// The provider's answer to it, as it was received.
  struct Challenge {
    std::string userId;
    std::string salt;         // hexadecimal
    std::string publicValue;  // hexadecimal
    std::string secretBlock;  // base64
  };
  /// The signature over the challenge and the time, in base64. `poolName` is the pool's id after its
  /// region. Throws `std::invalid_argument` for values that no honest provider sends.
  std::string proof(const Challenge& challenge, const std::string& poolName, const std::string& password,
                    const std::string& timestamp) const;

 private:
  Owned<BIGNUM, BN_clear_free> secret_;
  Owned<BIGNUM, BN_clear_free> public_;
};

/// What the provider keeps in place of a password, both in base64.
struct SrpVerifier {
  std::string salt;
  std::string verifier;
};
/// For a password that we choose ourselves; the names are those of `SrpExchange::proof`.
SrpVerifier srpVerifier(const std::string& poolName, const std::string& userId, const std::string& password,
                        ByteView salt);

/// The provider's form of a time, as in "Mon Jan 5 07:08:09 UTC 2026".
std::string srpTimestamp(Clock::Date date);

}  // namespace velmor
