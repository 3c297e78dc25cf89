/*
 * Holds the session in memory and mirrors what renews it in the keyring. `begin` writes to the
 * keyring first, whereas `renew` changes memory at once and leaves the writing to a background
 * task. Since the methods can interleave at each wait, `loaded_`, `kept_` and the refresh token
 * itself tell a late step whether it still counts.
 */
#include "identity/identity_session.h"

#include <utility>

#include "core/auth_failure.h"
#include "core/record_json.h"
#include "core/spawn.h"
#include "identity/from_keyring.h"

namespace velmor {
namespace {

constexpr auto kItem = "refresh-token";
constexpr std::chrono::seconds kReserve{60};

Bytes stored(const SessionRenewal& renewal) { return bytesOf(jsonText(renewal, DateForm::seconds)); }

/// None in an item that nobody can read.
std::optional<SessionRenewal> read(std::string_view item) {
  try {
    return fromJson<SessionRenewal>(parseJson(item));
  } catch (const Json::exception&) {
    return std::nullopt;
  }
}

}  // namespace

Task<> IdentitySession::begin(SessionRenewal renewal, UserPoolTokens tokens) {
  // Stored before `take`, so a keyring failure leaves the earlier session in memory as it was.
  co_await fromKeyring(keys_.store(stored(renewal), kItem));
  take(std::move(renewal), std::move(tokens));
}

Task<> IdentitySession::end() {
  // Marks memory as the authority, so a `renewal` still waiting for the keyring does not bring the
  // ended session back.
  loaded_ = true;
  renewal_.reset();
  tokens_.reset();
  co_await fromKeyring(keys_.remove(kItem));
}

Task<std::optional<SessionRenewal>> IdentitySession::renewal() {
  if (loaded_) co_return renewal_;
  const auto item = co_await fromKeyring(keys_.load(kItem));
  // Whatever began or ended the session meanwhile knows better.
  if (!loaded_ && item) renewal_ = read(textOf(*item));
  loaded_ = true;
  co_return renewal_;
}

std::optional<UserPoolTokens> IdentitySession::tokens() const {
  // Tokens count as spent 60 seconds early, to last through the request they are used for: of 3600
  // seconds, they are given out for the first 3540.
  return clock_.now() + kReserve < expiry_ ? tokens_ : std::nullopt;
}

bool IdentitySession::renew(const std::string& spent, const SessionRenewal& renewal, UserPoolTokens tokens) {
  if (!renewal_ || renewal_->refreshToken != spent) return false;
  take(renewal, std::move(tokens));
  // An unchanged refresh token needs no new write; `keep` then does something only if an earlier
  // write failed.
  if (renewal.refreshToken != spent) kept_ = false;
  keep();
  return true;
}

void IdentitySession::keep() {
  // `kept_` is set before the write is done, so a second call meanwhile starts no second one; a
  // failure clears it again for the next call.
  if (!renewal_ || std::exchange(kept_, true)) return;
  spawnLasting([this, renewal = *renewal_]() -> Task<> {
    const auto done = co_await outcome(store(renewal));
    if (!done.succeeded()) kept_ = false;
  });
}

Task<> IdentitySession::store(SessionRenewal renewal) {
  co_await keys_.store(stored(renewal), kItem, [this, token = renewal.refreshToken] {
    // Compares with the session as it is when this callback runs, not as it was when the write was
    // asked for.
    const bool isLatest = renewal_ && renewal_->refreshToken == token;
    if (!isLatest) throw NativeAuthFailure::sessionChanged();
  });
}

void IdentitySession::take(SessionRenewal renewal, UserPoolTokens tokens) {
  loaded_ = true;
  // Must come before the moves: it reads `tokens`, and it throws for a text that is no token while
  // `renewal_` and `tokens_` are still unchanged.
  expiry_ = clock_.now() + lifetime(tokens);
  renewal_ = std::move(renewal);
  tokens_ = std::move(tokens);
}

}  // namespace velmor
