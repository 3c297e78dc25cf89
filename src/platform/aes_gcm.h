#pragma once

#include <memory>

#include "core/bytes.h"
#include "platform/crypto.h"

struct evp_cipher_ctx_st;

namespace velmor {

/// AES-256-GCM under one key. A box is a fresh random nonce (12 bytes), the ciphertext, as long as the
/// plaintext, and the tag (16 bytes). One thread at a time.
class AesGcm {
 public:
  static constexpr std::size_t kOverhead = 28;

  explicit AesGcm(const SymmetricKey& key);

  /// `box` must be `kOverhead` longer than `plain`.
  void seal(ByteView plain, ByteView authenticated, std::span<std::uint8_t> box);
  /// Whether the box is whole and was sealed with this key and authenticated data; only then does `plain`,
  /// which must be `kOverhead` shorter, hold anything to be used.
  [[nodiscard]] bool open(ByteView box, ByteView authenticated, std::span<std::uint8_t> plain);

 private:
  struct Release {
    void operator()(evp_cipher_ctx_st* context) const;
  };
  std::unique_ptr<evp_cipher_ctx_st, Release> sealing_, opening_;
};

}  // namespace velmor
