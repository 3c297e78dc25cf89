#include "identity/identity_session.h"

#include <utility>

#include "identity/from_keyring.h"

namespace velmor {
namespace {

constexpr auto kItem = "refresh-token";
constexpr std::chrono::seconds kReserve{60};

}  // namespace

Task<> IdentitySession::begin(std::string refreshToken, UserPoolTokens tokens) {
  co_await fromKeyring(keys_.store(bytesOf(refreshToken), kItem));
  loaded_ = true;
  refreshToken_ = std::move(refreshToken);
  renew(*refreshToken_, std::move(tokens));
}

Task<> IdentitySession::end() {
  loaded_ = true;
  refreshToken_.reset();
  tokens_.reset();
  co_await fromKeyring(keys_.remove(kItem));
}

Task<std::optional<std::string>> IdentitySession::refreshToken() {
  if (loaded_) co_return refreshToken_;
  const auto item = co_await fromKeyring(keys_.load(kItem));
  // Whatever began or ended the session meanwhile knows better.
  if (!loaded_ && item) refreshToken_ = textOf(*item);
  loaded_ = true;
  co_return refreshToken_;
}

std::optional<UserPoolTokens> IdentitySession::tokens() const {
  // By the date and not the monotonic clock, which stands still while the computer sleeps.
  return clock_.date() + kReserve < expiry_ ? tokens_ : std::nullopt;
}

bool IdentitySession::renew(const std::string& refreshToken, UserPoolTokens tokens) {
  if (refreshToken_ != refreshToken) return false;
  expiry_ = clock_.date() + lifetime(tokens);
  tokens_ = std::move(tokens);
  return true;
}

}  // namespace velmor
