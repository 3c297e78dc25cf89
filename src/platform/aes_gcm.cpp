/*
 * Turns plaintext into boxes and back with AES-256-GCM. Two OpenSSL contexts, one for sealing and
 * one for opening, take the key in the constructor; afterwards `seal` and `open` give theirs only
 * a new nonce. Both then feed the authenticated data, the text and the final step in that order.
 * The state between these steps lives in the context, so two calls of the same method must not
 * overlap.
 */
#include "platform/aes_gcm.h"

#include <openssl/evp.h>

#include <stdexcept>

namespace velmor {
namespace {

constexpr std::size_t kNonce = 12;
constexpr std::size_t kTag = 16;

}  // namespace

void AesGcm::Release::operator()(EVP_CIPHER_CTX* context) const { EVP_CIPHER_CTX_free(context); }

AesGcm::AesGcm(const SymmetricKey& key) : sealing_(EVP_CIPHER_CTX_new()), opening_(EVP_CIPHER_CTX_new()) {
  requireCrypto(sealing_ && opening_);
  requireCrypto(EVP_EncryptInit_ex(sealing_.get(), EVP_aes_256_gcm(), nullptr, key.bytes().data(), nullptr) ==
                1);
  requireCrypto(EVP_DecryptInit_ex(opening_.get(), EVP_aes_256_gcm(), nullptr, key.bytes().data(), nullptr) ==
                1);
}

void AesGcm::seal(ByteView plain, ByteView authenticated, std::span<std::uint8_t> box) {
  if (box.size() != plain.size() + kOverhead) throw std::invalid_argument("a box has the wrong size");
  const auto nonce = box.first(kNonce);
  const auto cipher = box.subspan(kNonce, plain.size());
  fillRandom(nonce);
  EVP_CIPHER_CTX* context = sealing_.get();
  int size = 0;
  // Null for cipher and key keeps those the constructor set; only the nonce changes.
  requireCrypto(EVP_EncryptInit_ex(context, nullptr, nullptr, nullptr, nonce.data()) == 1);
  // Without an output buffer OpenSSL takes the input as authenticated data, which has to come
  // before the text.
  requireCrypto(EVP_EncryptUpdate(context, nullptr, &size, authenticated.data(),
                                  static_cast<int>(authenticated.size())) == 1);
  requireCrypto(
      EVP_EncryptUpdate(context, cipher.data(), &size, plain.data(), static_cast<int>(plain.size())) == 1);
  requireCrypto(EVP_EncryptFinal_ex(context, box.last(kTag).data(), &size) == 1);
  requireCrypto(EVP_CIPHER_CTX_ctrl(context, EVP_CTRL_GCM_GET_TAG, kTag, box.last(kTag).data()) == 1);
}

bool AesGcm::open(ByteView box, ByteView authenticated, std::span<std::uint8_t> plain) {
  if (box.size() != plain.size() + kOverhead) throw std::invalid_argument("a box has the wrong size");
  const auto cipher = box.subspan(kNonce, plain.size());
  // OpenSSL takes the tag through a pointer to non-const, and the box is read-only, hence the
  // copy.
  std::array<std::uint8_t, kTag> tag;
  std::ranges::copy(box.last(kTag), tag.begin());
  EVP_CIPHER_CTX* context = opening_.get();
  int size = 0;
  requireCrypto(EVP_DecryptInit_ex(context, nullptr, nullptr, nullptr, box.data()) == 1);
  requireCrypto(EVP_CIPHER_CTX_ctrl(context, EVP_CTRL_GCM_SET_TAG, kTag, tag.data()) == 1);
  requireCrypto(EVP_DecryptUpdate(context, nullptr, &size, authenticated.data(),
                                  static_cast<int>(authenticated.size())) == 1);
  requireCrypto(
      EVP_DecryptUpdate(context, plain.data(), &size, cipher.data(), static_cast<int>(cipher.size())) == 1);
  // The plaintext is already written but unproven here. This step compares the tag, and a mismatch
  // gives false, not an exception.
  return EVP_DecryptFinal_ex(context, tag.data(), &size) == 1;
}

}  // namespace velmor
