#include "identity/identity_session.h"

#include <utility>

#include "core/record_json.h"
#include "identity/from_keyring.h"

namespace velmor {
namespace {

constexpr auto kItem = "refresh-token";
constexpr std::chrono::seconds kReserve{60};

Bytes stored(const SessionRenewal& renewal) { return bytesOf(jsonText(renewal, DateForm::iso)); }

SessionRenewal read(std::string_view item) {
  try {
    return fromJson<SessionRenewal>(parseJson(item));
  } catch (const Json::exception&) {
    return {.refreshToken = std::string(item)};  // As earlier versions kept it.
  }
}

}  // namespace

Task<> IdentitySession::begin(SessionRenewal renewal, UserPoolTokens tokens) {
  co_await fromKeyring(keys_.store(stored(renewal), kItem));
  take(std::move(renewal), std::move(tokens));
}

Task<> IdentitySession::end() {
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
  return clock_.now() + kReserve < expiry_ ? tokens_ : std::nullopt;
}

Task<bool> IdentitySession::renew(std::string spent, SessionRenewal renewal, UserPoolTokens tokens) {
  if (!renewal_ || renewal_->refreshToken != spent) co_return false;
  const bool changed = renewal.refreshToken != spent;
  const auto item = stored(renewal);
  take(std::move(renewal), std::move(tokens));
  if (changed) (void)co_await outcome(keys_.store(item, kItem));
  co_return true;
}

void IdentitySession::take(SessionRenewal renewal, UserPoolTokens tokens) {
  loaded_ = true;
  expiry_ = clock_.now() + lifetime(tokens);
  renewal_ = std::move(renewal);
  tokens_ = std::move(tokens);
}

}  // namespace velmor
