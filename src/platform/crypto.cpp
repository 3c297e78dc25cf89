/*
 * Wraps OpenSSL's hashing, message codes, Base64 and random bytes, and holds AES keys that are
 * wiped after use. Failures of the library go through `requireCrypto` and become exceptions,
 * except in `fromBase64`, where bad text is an expected answer and gives none. `Sha256` owns its
 * context through a raw pointer: data goes in with `add`, and `finish` ends it.
 */
#include "platform/crypto.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace velmor {
void requireCrypto(bool succeeded) {
  if (!succeeded) throw std::runtime_error("the cryptographic library failed");
}

Sha256::Sha256() : context_(EVP_MD_CTX_new()) {
  requireCrypto(context_ != nullptr && EVP_DigestInit_ex(context_, EVP_sha256(), nullptr) == 1);
}
// The source is left with null, which `EVP_MD_CTX_free` accepts, so the context is freed once. A
// moved-from object can take no more data.
Sha256::Sha256(Sha256&& other) noexcept : context_(std::exchange(other.context_, nullptr)) {}
Sha256::~Sha256() { EVP_MD_CTX_free(context_); }

void Sha256::add(ByteView bytes) {
  requireCrypto(EVP_DigestUpdate(context_, bytes.data(), bytes.size()) == 1);
}

Digest Sha256::finish() {
  Digest digest;
  requireCrypto(EVP_DigestFinal_ex(context_, digest.data(), nullptr) == 1);
  return digest;
}

Digest sha256(ByteView bytes) {
  Sha256 hash;
  hash.add(bytes);
  return hash.finish();
}

Digest hmacSha256(ByteView key, ByteView message) {
  Digest code;
  requireCrypto(HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), message.data(), message.size(),
                     code.data(), nullptr) != nullptr);
  return code;
}

std::string hex(ByteView bytes) {
  constexpr auto kDigits = "0123456789abcdef";
  std::string text;
  text.reserve(bytes.size() * 2);
  for (const auto byte : bytes) {
    // The high half comes first: the byte 0xAF gives "af".
    text += kDigits[byte >> 4];
    text += kDigits[byte & 15];
  }
  return text;
}

std::string sha256Hex(std::string_view text) { return hex(sha256(viewOf(text))); }

std::string base64(ByteView bytes) {
  // Four bytes need (4 + 2) / 3 * 4 = 8 characters. The one more is for the zero that
  // `EVP_EncodeBlock` writes at the end; its result does not count that zero, so `resize` drops
  // it.
  std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');
  text.resize(static_cast<std::size_t>(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                                                       bytes.data(), static_cast<int>(bytes.size()))));
  return text;
}

std::optional<Bytes> fromBase64(std::string_view text) {
  if (text.size() % 4 != 0) return std::nullopt;
  // If nothing but "=" is found, or nothing at all, `npos` + 1 wraps to 0. The text "====" then
  // has a padding of 4 and is refused below, while an empty one passes.
  const auto end = text.find_last_not_of('=') + 1;
  const auto padding = text.size() - end;
  // OpenSSL skips white space at both ends, which would let one value have several texts.
  const auto isDigit = [](unsigned char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '+' || c == '/';
  };
  // A "=" before `end` is no digit, so padding is accepted at the end only.
  if (padding > 2 || !std::ranges::all_of(text.substr(0, end), isDigit)) return std::nullopt;
  Bytes bytes(text.size() / 4 * 3);
  if (text.empty()) return bytes;
  const int size = EVP_DecodeBlock(bytes.data(), viewOf(text).data(), static_cast<int>(text.size()));
  if (size < 0) return std::nullopt;
  // OpenSSL counts padding as zero bytes: "QQ==" decodes to 3 bytes, and taking off 2 leaves the
  // single byte "A".
  bytes.resize(static_cast<std::size_t>(size) - padding);
  return bytes;
}

void fillRandom(std::span<std::uint8_t> bytes) {
  requireCrypto(RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) == 1);
}

SymmetricKey::SymmetricKey(ByteView bytes) {
  if (bytes.size() != kSize) throw std::invalid_argument("a key has 32 bytes");
  std::ranges::copy(bytes, bytes_.begin());
}
// An ordinary fill just before the end of an object's life may be optimized away;
// `OPENSSL_cleanse` is not.
SymmetricKey::~SymmetricKey() { OPENSSL_cleanse(bytes_.data(), bytes_.size()); }

SymmetricKey SymmetricKey::random() {
  std::array<std::uint8_t, kSize> bytes;
  fillRandom(bytes);
  SymmetricKey key(bytes);
  // The key has its own copy by now, so this one on the stack must be wiped separately.
  OPENSSL_cleanse(bytes.data(), bytes.size());
  return key;
}

}  // namespace velmor
