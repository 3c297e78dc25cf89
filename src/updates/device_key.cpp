/*
 * Makes and uses P-256 signing keys through OpenSSL. A `DeviceKey` holds its secret number and the
 * public point, which the constructor computes once through `pointOf`. `sign` builds a library key
 * from the number for each signature, and `random` takes the number out of a generated key and
 * passes it to the same constructor. Library objects sit in `Owned` handles, so they are freed
 * when a check throws.
 */
#include "updates/device_key.h"

#include <openssl/core_names.h>
#include <openssl/ec.h>
#include <openssl/evp.h>
#include <openssl/param_build.h>

#include <stdexcept>

#include "platform/gobject.h"

namespace velmor {
namespace {

constexpr auto kCurve = "P-256";
// A leading format byte and two coordinates of 32 bytes.
constexpr std::size_t kPointSize = 65;

using Number = Owned<BIGNUM, BN_clear_free>;

Number numberFrom(ByteView bytes) {
  Number number(BN_bin2bn(bytes.data(), static_cast<int>(bytes.size()), nullptr));
  requireCrypto(number != nullptr);
  return number;
}

/// The library does not derive it by itself from a key's secret number.
Bytes pointOf(ByteView secret) {
  const Owned<EC_GROUP, EC_GROUP_free> curve(EC_GROUP_new_by_curve_name(NID_X9_62_prime256v1));
  requireCrypto(curve != nullptr);
  const auto number = numberFrom(secret);
  // Valid numbers run from 1 to the order less 1. Zero would give the point at infinity, which has
  // no 65-byte form, and from the order on the points repeat.
  if (BN_is_zero(number.get()) || BN_cmp(number.get(), EC_GROUP_get0_order(curve.get())) >= 0) {
    throw std::invalid_argument("no key of this curve");
  }
  const Owned<EC_POINT, EC_POINT_free> point(EC_POINT_new(curve.get()));
  // The number multiplies the curve's base point; the null arguments leave out a second product.
  requireCrypto(point &&
                EC_POINT_mul(curve.get(), point.get(), number.get(), nullptr, nullptr, nullptr) == 1);
  Bytes bytes(kPointSize);
  requireCrypto(EC_POINT_point2oct(curve.get(), point.get(), POINT_CONVERSION_UNCOMPRESSED, bytes.data(),
                                   bytes.size(), nullptr) == kPointSize);
  return bytes;
}

using Key = Owned<EVP_PKEY, EVP_PKEY_free>;

Key keyFrom(ByteView secret) {
  const auto number = numberFrom(secret);
  const Owned<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> builder(OSSL_PARAM_BLD_new());
  // The builder refers to the name and the number without copying them, so `number` must live
  // until `OSSL_PARAM_BLD_to_param` has run.
  requireCrypto(builder &&
                OSSL_PARAM_BLD_push_utf8_string(builder.get(), OSSL_PKEY_PARAM_GROUP_NAME, kCurve, 0) == 1 &&
                OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_PRIV_KEY, number.get()) == 1);
  const Owned<OSSL_PARAM, OSSL_PARAM_free> parameters(OSSL_PARAM_BLD_to_param(builder.get()));
  const Owned<EVP_PKEY_CTX, EVP_PKEY_CTX_free> context(EVP_PKEY_CTX_new_from_name(nullptr, "EC", nullptr));
  EVP_PKEY* key = nullptr;
  requireCrypto(parameters && context && EVP_PKEY_fromdata_init(context.get()) == 1 &&
                EVP_PKEY_fromdata(context.get(), &key, EVP_PKEY_KEYPAIR, parameters.get()) == 1);
  return Key(key);
}

}  // namespace

// A number out of range throws in `pointOf`, so a finished object has a usable key.
DeviceKey::DeviceKey(ByteView secret) : secret_(secret), publicKey_(pointOf(secret)) {}

DeviceKey DeviceKey::random() {
  const Key key(EVP_EC_gen(kCurve));
  BIGNUM* number = nullptr;
  requireCrypto(key && EVP_PKEY_get_bn_param(key.get(), OSSL_PKEY_PARAM_PRIV_KEY, &number) == 1);
  // The library allocated this number, and freeing it is up to the caller.
  const Number owned(number);
  std::array<std::uint8_t, SymmetricKey::kSize> secret;
  // Pads with zeros in front: a number that fits in 31 bytes still fills 32, the first being 0.
  requireCrypto(BN_bn2binpad(number, secret.data(), secret.size()) == static_cast<int>(secret.size()));
  DeviceKey made(secret);
  // A plain overwrite of an array that is not read again could be optimised away; this call is
  // not.
  OPENSSL_cleanse(secret.data(), secret.size());
  return made;
}

Bytes DeviceKey::sign(ByteView message) const {
  const auto key = keyFrom(secret());
  const Owned<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
  std::size_t size = 0;
  // Without a buffer, the second call just reports the largest size a signature can have.
  requireCrypto(context &&
                EVP_DigestSignInit(context.get(), nullptr, EVP_sha256(), nullptr, key.get()) == 1 &&
                EVP_DigestSign(context.get(), nullptr, &size, message.data(), message.size()) == 1);
  Bytes signature(size);
  requireCrypto(EVP_DigestSign(context.get(), signature.data(), &size, message.data(), message.size()) == 1);
  // DER writes the two numbers of a signature without needless leading zeros, so the result may be
  // shorter than the size reported first.
  signature.resize(size);
  return signature;
}

}  // namespace velmor
