/*
 * Proves knowledge of a password without sending it, by the client's side of SRP over a 3072-bit
 * group. An `SrpExchange` draws a secret a and publishes g^a; `proof` then combines it with the
 * provider's challenge into a shared key and signs the challenge with that. `srpVerifier` derives
 * what the other side needs to check such a proof later, through the same `exponentOf`. Both sides
 * must hash the same bytes, so padding and the order of parts cannot change on one side alone.
 */
#include "identity/srp.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <array>
#include <cstdio>
#include <ctime>
#include <stdexcept>

#include "platform/crypto.h"

namespace velmor {
namespace {

using Number = Owned<BIGNUM, BN_clear_free>;

/// Bytes that are wiped when they go away.
struct Secret : Bytes {
  using Bytes::Bytes;
  // Wipes only the buffer held at the end. Create a `Secret` at its full size, because growing
  // would leave an old buffer behind unwiped.
  ~Secret() { OPENSSL_cleanse(data(), size()); }
};

Number number() {
  Number value(BN_new());
  requireCrypto(value != nullptr);
  return value;
}
Number number(ByteView bytes) {
  Number value(BN_bin2bn(bytes.data(), static_cast<int>(bytes.size()), nullptr));
  requireCrypto(value != nullptr);
  return value;
}
Number fromHex(const std::string& text) {
  BIGNUM* value = nullptr;
  // `BN_hex2bn` stops at the first character that is no digit and returns how many it read: "12xz"
  // gives 2, not 4. A minus sign is counted too, hence the separate test for negative numbers.
  const int digits = BN_hex2bn(&value, text.c_str());
  Number owned(value);
  if (digits == 0 || static_cast<std::size_t>(digits) != text.size() || BN_is_negative(value)) {
    throw std::invalid_argument("not a hexadecimal number");
  }
  return owned;
}

/// The provider hashes numbers as signed ones: a leading bit of one gets a zero byte before it.
Secret padded(const Number& value) {
  // 0x7F has 7 bits and takes 7 / 8 + 1 = 1 byte; 0x80 has 8 bits and takes 2, the first of them
  // zero. Zero itself takes one byte.
  const int size = BN_num_bits(value.get()) / 8 + 1;
  Secret bytes(static_cast<std::size_t>(size));
  requireCrypto(BN_bn2binpad(value.get(), bytes.data(), size) == size);
  return bytes;
}

Secret secret(Digest digest) {
  Secret bytes(digest.begin(), digest.end());
  OPENSSL_cleanse(digest.data(), digest.size());
  return bytes;
}

// The parts run together with no length or separator between them, so their order and padding
// decide the result.
template <class... Parts>
Secret hash(const Parts&... parts) {
  Sha256 all;
  (all.add(parts), ...);
  return secret(all.finish());
}

Secret authenticated(ByteView key, ByteView message) { return secret(hmacSha256(key, message)); }

// The members are initialised in the order of declaration, and `multiplier` is hashed from the two
// above it, so it must stay last.
struct Group {
  Number prime{BN_get_rfc3526_prime_3072(nullptr)};
  Number generator = number(std::array<std::uint8_t, 1>{2});
  Number multiplier = number(hash(padded(prime), padded(generator)));
};
const Group& group() {
  static const Group group;
  return group;
}

/// base^exponent in the group, in a time that tells nothing of the exponent.
Number power(const Number& base, const Number& exponent) {
  const Owned<BN_CTX, BN_CTX_free> context(BN_CTX_secure_new());
  auto result = number();
  // The flag makes `BN_mod_exp` take its constant-time path, and it stays set on the caller's
  // number.
  BN_set_flags(exponent.get(), BN_FLG_CONSTTIME);
  requireCrypto(BN_mod_exp(result.get(), base.get(), exponent.get(), group().prime.get(), context.get()) ==
                1);
  return result;
}

/// The secret exponent that stands for a password.
Number exponentOf(const std::string& poolName, const std::string& userId, const std::string& password,
                  const Number& salt) {
  // The password is hashed with the names first, and that digest is hashed again behind the salt.
  return number(hash(padded(salt), hash(viewOf(poolName), viewOf(userId), viewOf(":"), viewOf(password))));
}

/// (B - k * g^x) ^ (a + u * x), the secret that both sides share.
Number sharedSecret(const Number& a, const Number& theirs, const Number& u, const Number& x) {
  const auto& [prime, generator, multiplier] = group();
  const Owned<BN_CTX, BN_CTX_free> context(BN_CTX_secure_new());
  auto base = power(generator, x);
  // `base` goes from g^x to k * g^x and then to B - k * g^x. `BN_mod_sub` keeps the result between
  // 0 and the prime, never negative.
  requireCrypto(BN_mod_mul(base.get(), multiplier.get(), base.get(), prime.get(), context.get()) == 1 &&
                BN_mod_sub(base.get(), theirs.get(), base.get(), prime.get(), context.get()) == 1);
  auto exponent = number();
  // Not reduced by the prime: exponents repeat with the order of the group, so that would give a
  // different power.
  requireCrypto(BN_mul(exponent.get(), u.get(), x.get(), context.get()) == 1 &&
                BN_add(exponent.get(), exponent.get(), a.get()) == 1);
  return power(base, exponent);
}

/// HKDF with the provider's label, cut to 16 bytes.
Secret signingKey(const Number& shared, const Number& u) {
  // The inner HMAC extracts a key, with u as the salt; the outer one expands it. The byte 1 is
  // HKDF's block counter, and one block of 32 bytes is enough for the 16 taken.
  const auto expanded =
      authenticated(authenticated(padded(u), padded(shared)), viewOf("Caldera Derived Key\x01"));
  return {expanded.begin(), expanded.begin() + 16};
}

Secret freshSecret() {
  Secret bytes(128);
  fillRandom(bytes);
  return bytes;
}

}  // namespace

SrpExchange::SrpExchange() : SrpExchange(freshSecret()) {}
// `public_` is computed from `secret_`, so the class must declare `secret_` first.
SrpExchange::SrpExchange(ByteView secret)
    : secret_(number(secret)), public_(power(group().generator, secret_)) {}

std::string SrpExchange::publicValue() const {
  // OpenSSL allocates this text, so `OPENSSL_free` has to release it.
  const Owned<char, +[](char* text) { OPENSSL_free(text); }> text(BN_bn2hex(public_.get()));
  requireCrypto(text != nullptr);
  return text.get();
}

std::string SrpExchange::proof(const Challenge& challenge, const std::string& poolName,
                               const std::string& password, const std::string& timestamp) const {
  const auto theirs = fromHex(challenge.publicValue);
  const auto block = fromBase64(challenge.secretBlock);
  const auto u = number(hash(padded(public_), padded(theirs)));
  // A multiple of the prime would make the shared secret independent of the password.
  const Owned<BN_CTX, BN_CTX_free> context(BN_CTX_new());
  auto remainder = number();
  // The remainder is tested and not the number itself, because the prime and its multiples are as
  // harmful as zero.
  requireCrypto(BN_nnmod(remainder.get(), theirs.get(), group().prime.get(), context.get()) == 1);
  // With u at zero the password would drop out of the exponent a + u * x.
  if (!block || BN_is_zero(remainder.get()) || BN_is_zero(u.get())) {
    throw std::invalid_argument("not an answer to this exchange");
  }

  const auto x = exponentOf(poolName, challenge.userId, password, fromHex(challenge.salt));
  const auto key = signingKey(sharedSecret(secret_, theirs, u, x), u);

  // The signed bytes are the pool name, the user id, the decoded block and the timestamp. The
  // provider can repeat the HMAC only over the same timestamp text, so send exactly the one given
  // here.
  auto message = bytesOf(poolName + challenge.userId);
  message.insert(message.end(), block->begin(), block->end());
  message.insert(message.end(), timestamp.begin(), timestamp.end());
  return base64(authenticated(key, message));
}

SrpVerifier srpVerifier(const std::string& poolName, const std::string& userId, const std::string& password,
                        ByteView salt) {
  const auto salted = number(salt);
  const auto verifier = power(group().generator, exponentOf(poolName, userId, password, salted));
  // The salt is returned as it was hashed, not as it was given: the bytes 00 12 come back as 12,
  // and 90 as 00 90.
  return {.salt = base64(padded(salted)), .verifier = base64(padded(verifier))};
}

std::string srpTimestamp(Clock::Date date) {
  // Not strftime: the names must stay English whatever the program's locale.
  constexpr const char* kDays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
  constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                     "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  const std::time_t seconds = std::chrono::system_clock::to_time_t(date);
  std::tm parts{};
  gmtime_r(&seconds, &parts);
  char text[40];
  // The day has no leading zero but the time does, as in "5 07:08:09". With a four-digit year the
  // text has at most 28 characters, which fits the buffer.
  const int size = std::snprintf(text, sizeof text, "%s %s %d %02d:%02d:%02d UTC %d", kDays[parts.tm_wday],
                                 kMonths[parts.tm_mon], parts.tm_mday, parts.tm_hour, parts.tm_min,
                                 parts.tm_sec, parts.tm_year + 1900);
  return {text, static_cast<std::size_t>(size)};
}

}  // namespace velmor
