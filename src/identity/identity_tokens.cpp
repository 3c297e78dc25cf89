/*
 * Reads the claims out of the user pool's tokens and decides from them whether a pair belongs to
 * this pool, program and person. `requireOwnTokens` decodes both tokens and compares their claims,
 * and `lifetime` derives how long the pair holds from the times inside it.
 */
#include "identity/identity_tokens.h"

#include <algorithm>

#include "core/auth_failure.h"
#include "core/text.h"
#include "identity/identity_error.h"
#include "platform/crypto.h"

namespace velmor {
namespace {

IdentityClientError invalid(const char* description) {
  return {IdentityClientError::Kind::validation, description};
}

std::chrono::seconds lifetime(const Json& claims) {
  const auto time = [&](const char* name) {
    const auto found = claims.find(name);
    return found != claims.end() && found->is_number() ? found->get<double>() : 0;
  };
  // The clamp keeps the cast to int in range. With iat 1000 and exp 4600 the result is 3600
  // seconds; with exp missing it is 0 - 1000, raised to 0.
  constexpr double kYear = 365 * 24 * 3600;
  return std::chrono::seconds(static_cast<int>(std::clamp(time("exp") - time("iat"), 0.0, kYear)));
}

bool isToken(const Json& claims, const char* use, const std::string& issuer, const char* audience,
             const std::string& clientId) {
  // An absent claim is an empty optional, which equals no text, so it refuses the token.
  return optionalText(claims, "token_use") == use && optionalText(claims, "iss") == issuer &&
         optionalText(claims, audience) == clientId;
}

}  // namespace

Json tokenClaims(const std::string& token) {
  const auto parts = split(token, '.');
  if (parts.size() != 3) throw invalid("not a token");
  std::string body(parts[1]);
  // Tokens use the URL alphabet of Base64 without padding; the decoder gets the standard form.
  std::ranges::replace(body, '-', '+');
  std::ranges::replace(body, '_', '/');
  // Rounds up to a multiple of four: 22 characters become 24, with two '=' added.
  body.resize((body.size() + 3) / 4 * 4, '=');
  const auto text = fromBase64(body);
  if (!text) throw invalid("not a token");
  try {
    auto claims = parseJson(textOf(*text));
    if (claims.is_object()) return claims;
  } catch (const Json::exception&) {
    throw invalid("not a token");
  }
  throw invalid("not a token");
}

void requireOwnTokens(const UserPoolTokens& tokens, const std::string& issuer, const std::string& clientId) {
  const auto access = tokenClaims(tokens.accessToken);
  const auto identity = tokenClaims(tokens.idToken);
  // The two kinds of token name the program in different claims, `client_id` and `aud`.
  if (!isToken(access, "access", issuer, "client_id", clientId) ||
      !isToken(identity, "id", issuer, "aud", clientId)) {
    throw invalid("a token of another pool, program or use");
  }
  if (lifetime(tokens) <= std::chrono::seconds(0)) throw invalid("a token that never held");
  if (optionalText(access, "sub") != optionalText(identity, "sub")) throw NativeAuthFailure::sessionChanged();
}

std::chrono::seconds lifetime(const UserPoolTokens& tokens) {
  // The pair is only as good as the token that ends first.
  return std::min(lifetime(tokenClaims(tokens.accessToken)), lifetime(tokenClaims(tokens.idToken)));
}

}  // namespace velmor
