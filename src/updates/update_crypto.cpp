/*
 * Hashes files, reads RSA public keys, checks signatures and computes the digest that proves a
 * request. A key goes from PEM text through `fromPem` to DER bytes and then to OpenSSL, and is
 * accepted if OpenSSL writes the same bytes again. `keyId` hashes those bytes, and
 * `verifySignature` expects a key that `publicKey` has accepted. Nothing is kept between calls.
 */
#include "updates/update_crypto.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

#include <algorithm>
#include <optional>

#include "core/text.h"
#include "core/update_failure.h"
#include "platform/open_file.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestKey = 8'192;
constexpr int kKeyBits = 3'072;
constexpr std::size_t kSignatureBytes = 384;

/// The bytes between the boundary lines; none for text in another form.
std::optional<Bytes> fromPem(std::string_view pem) {
  constexpr std::string_view kBegin = "-----BEGIN PUBLIC KEY-----";
  constexpr std::string_view kEnd = "-----END PUBLIC KEY-----";
  if (pem.size() > kLongestKey || !pem.starts_with(kBegin)) return std::nullopt;
  auto body = trimmed(pem.substr(kBegin.size()));
  if (!body.ends_with(kEnd)) return std::nullopt;
  body.resize(body.size() - kEnd.size());
  // Line breaks within the Base64 text are dropped, so the wrapping of the lines does not change
  // the key or its identifier.
  return fromBase64(replaced(body, "\\s", ""));
}

/// The library reads more forms of a key than one. Only the form that it writes itself is accepted, so that
/// a key has one identifier.
bool isWrittenSo(const UpdateCrypto::PublicKey& key, const Bytes& der) {
  unsigned char* written = nullptr;
  // Given a null pointer, OpenSSL allocates the buffer itself, so it must be released with
  // `OPENSSL_free`. On failure the size is not positive, and the comparison below is skipped.
  const int size = i2d_PUBKEY(key.get(), &written);
  const std::unique_ptr<unsigned char, void (*)(unsigned char*)> owned(
      written, [](unsigned char* bytes) { OPENSSL_free(bytes); });
  return size > 0 && std::ranges::equal(der, ByteView(written, static_cast<std::size_t>(size)));
}

}  // namespace

Digest UpdateCrypto::sha256(const std::filesystem::path& file, std::uint64_t maximumBytes) {
  const auto require = [](bool holds) {
    if (!holds) throw UpdateFailure(UpdateFailure::Kind::corruptArchive);
  };
  // A link found here counts as a corrupt archive. One that appears after this test makes
  // `O_NOFOLLOW` refuse the opening.
  require(!is_symlink(symlink_status(file)));
  // Opening must not wait for the writer of a pipe.
  const OpenFile opened(file, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  require(opened.isRegular() && opened.size() <= maximumBytes);

  Sha256 digest;
  std::array<std::uint8_t, 65'536> chunk;
  std::uint64_t total = 0;
  while (const auto count = opened.read(chunk)) {
    total += count;
    require(total <= maximumBytes);  // The file may be growing.
    digest.add(std::span(chunk).first(count));
  }
  return digest.finish();
}

UpdateCrypto::PublicKey UpdateCrypto::publicKey(std::string_view pem) {
  // Unreadable text becomes an empty array, from which OpenSSL makes no key, so it fails below
  // like a wrong key. OpenSSL moves `next` forward, hence the separate pointer.
  const auto der = fromPem(pem).value_or(Bytes());
  const unsigned char* next = der.data();
  const PublicKey key(d2i_PUBKEY(nullptr, &next, static_cast<long>(der.size())), EVP_PKEY_free);
  // OpenSSL stops reading where the key ends. Extra bytes after it are noticed by `isWrittenSo`,
  // because `der` is then longer than what is written back.
  if (!key || EVP_PKEY_get_base_id(key.get()) != EVP_PKEY_RSA || EVP_PKEY_get_bits(key.get()) != kKeyBits ||
      !isWrittenSo(key, der)) {
    throw UpdateFailure(UpdateFailure::Kind::configuration);
  }
  return key;
}

std::string UpdateCrypto::keyId(std::string_view publicKeyPEM) {
  // Called for its exception: once it returns, `fromPem` is known to give a value for this text.
  publicKey(publicKeyPEM);
  return "sha256:" + hex(velmor::sha256(*fromPem(publicKeyPEM)));
}

void UpdateCrypto::verifySignature(const Digest& digest, std::string_view signatureBase64,
                                   const PublicKey& key) {
  const auto signature = fromBase64(signatureBase64).value_or(Bytes());
  const std::unique_ptr<EVP_PKEY_CTX, void (*)(EVP_PKEY_CTX*)> context(EVP_PKEY_CTX_new(key.get(), nullptr),
                                                                       EVP_PKEY_CTX_free);
  // The order counts: the context must be initialised before padding and hash are set. OpenSSL
  // gives 0 for a wrong signature and negative numbers for errors, so each result is compared with
  // 1. The 384 bytes are the 3,072 bits of the key.
  const bool valid =
      signature.size() == kSignatureBytes && context && EVP_PKEY_verify_init(context.get()) == 1 &&
      EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) == 1 &&
      EVP_PKEY_CTX_set_signature_md(context.get(), EVP_sha256()) == 1 &&
      EVP_PKEY_verify(context.get(), signature.data(), signature.size(), digest.data(), digest.size()) == 1;
  if (!valid) throw UpdateFailure(UpdateFailure::Kind::signature);
}

Digest UpdateCrypto::proofDigest(std::string_view purpose, std::string_view installationId,
                                 std::string_view challengeId, std::string_view challenge,
                                 std::string_view payload) {
  Sha256 digest;
  // The line ends keep neighbouring fields apart: ab, c and a, bc would otherwise give the same
  // bytes. Order and line ends belong to what is signed, so changing them changes every proof.
  for (const auto line :
       {std::string_view("velmor-updates-v1"), purpose, installationId, challengeId, challenge}) {
    digest.add(viewOf(line));
    digest.add(viewOf("\n"));
  }
  digest.add(velmor::sha256(viewOf(payload)));
  return digest.finish();
}

}  // namespace velmor
