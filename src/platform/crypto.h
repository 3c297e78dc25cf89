#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/bytes.h"

struct evp_md_ctx_st;

namespace velmor {

/// Throws when a call of the cryptographic library failed.
void requireCrypto(bool succeeded);

using Digest = std::array<std::uint8_t, 32>;

/// SHA-256 over data that arrives in pieces.
class Sha256 {
 public:
  Sha256();
  ~Sha256();
  Sha256(Sha256&&) noexcept;

  void add(ByteView bytes);
  /// Ends the digest; nothing may be added afterwards.
  Digest finish();

 private:
  evp_md_ctx_st* context_;
};

Digest sha256(ByteView bytes);
Digest hmacSha256(ByteView key, ByteView message);
/// Two lower-case hexadecimal digits a byte.
std::string hex(ByteView bytes);
/// The lower-case hexadecimal SHA-256 of a text's UTF-8 bytes.
std::string sha256Hex(std::string_view text);

std::string base64(ByteView bytes);
/// Strict: standard alphabet, padded, no white space. None for anything else.
std::optional<Bytes> fromBase64(std::string_view text);

/// Fills from the system's cryptographic random source.
void fillRandom(std::span<std::uint8_t> bytes);

/// A 256-bit AES key. Its bytes are wiped when it goes away.
class SymmetricKey {
 public:
  static constexpr std::size_t kSize = 32;
  /// `bytes` must hold exactly `kSize` bytes.
  explicit SymmetricKey(ByteView bytes);
  SymmetricKey(const SymmetricKey&) = default;
  SymmetricKey& operator=(const SymmetricKey&) = default;
  ~SymmetricKey();

  static SymmetricKey random();
  ByteView bytes() const { return bytes_; }

 private:
  std::array<std::uint8_t, kSize> bytes_;
};

}  // namespace velmor
