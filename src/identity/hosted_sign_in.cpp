/*
 * Builds the addresses and forms of an authorization code sign-in with PKCE, and judges the
 * addresses that its pages lead to. The constructor draws a random state and verifier. The page
 * address carries the state and a hash of the verifier, an answer counts only with the same state,
 * and the token form then reveals the verifier itself. One object must therefore serve a whole
 * attempt, while the static functions need only the configuration.
 */
#include "identity/hosted_sign_in.h"

#include <glib.h>

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "core/url.h"
#include "identity/identity_error.h"
#include "platform/crypto.h"
#include "platform/gobject.h"

namespace velmor {
namespace {

using Form = std::vector<std::pair<const char*, std::string>>;

/// Escapes everything that means something in a form, the plus sign included.
std::string formText(const Form& form) {
  std::string text;
  for (const auto& [name, value] : form) {
    // With no characters exempted and FALSE for UTF-8, "a+b c" becomes "a%2Bb%20c". The names are
    // written as they are, so they must need no escaping.
    const GText escaped(g_uri_escape_string(value.c_str(), nullptr, FALSE));
    text += (text.empty() ? "" : "&") + std::string(name) + "=" + escaped.get();
  }
  return text;
}

// Changes the two characters that have a meaning in addresses and drops the padding: "+/8="
// becomes "-_8". Padding stands only at the end, so erasing from the first "=" loses no data.
std::string base64Url(ByteView bytes) {
  auto text = base64(bytes);
  std::ranges::replace(text, '+', '-');
  std::ranges::replace(text, '/', '_');
  text.erase(std::ranges::find(text, '='), text.end());
  return text;
}

// 32 bytes give 43 characters without padding, which is the shortest verifier that PKCE allows.
std::string randomText() {
  std::array<std::uint8_t, 32> bytes;
  fillRandom(bytes);
  return base64Url(bytes);
}

// The first item of that name wins. An address that can't be parsed gives the same result as one
// without the item.
std::optional<std::string> queryValue(const std::string& address, std::string_view name) {
  const auto url = Url::parse(address);
  if (!url) return std::nullopt;
  for (const auto& item : url->queryItems()) {
    if (item.name == name) return item.value;
  }
  return std::nullopt;
}

/// Whether the address leads to the place, whatever it carries. Desktops may write an empty path as "/".
bool leadsTo(const std::string& place, const std::string& address) {
  const auto expected = Url::parse(place);
  const auto url = Url::parse(address);
  const auto path = [](const Url& of) { return of.encodedPath().empty() ? "/" : of.encodedPath(); };
  return expected && url && url->scheme() == expected->scheme() && url->host() == expected->host() &&
         path(*url) == path(*expected);
}

}  // namespace

HostedSignIn::HostedSignIn(NativeCognitoConfiguration configuration, NativeSignInProvider provider,
                           std::optional<std::string> loginHint)
    : configuration_(std::move(configuration)),
      provider_(provider),
      loginHint_(std::move(loginHint)),
      state_(randomText()),
      verifier_(randomText()) {}

std::string HostedSignIn::pageUrl() const {
  std::string scopes;
  for (const auto& scope : configuration_.scopes) scopes += (scopes.empty() ? "" : " ") + scope;
  // The challenge is the hash of the verifier's text, not of the bytes it was drawn from, because
  // the text is what tokenForm() sends later.
  Form form = {
      {"response_type", "code"},
      {"client_id", configuration_.clientId},
      {"redirect_uri", configuration_.signInRedirect},
      {"scope", scopes},
      {"state", state_},
      {"code_challenge", base64Url(sha256(viewOf(verifier_)))},
      {"code_challenge_method", "S256"},
  };
  // The login hint is passed on only to Google; for Apple it is ignored.
  if (provider_ == NativeSignInProvider::google) {
    form.emplace_back("identity_provider", "Google");
    form.emplace_back("prompt", "select_account");
    if (loginHint_) form.emplace_back("login_hint", *loginHint_);
  } else {
    form.emplace_back("identity_provider", "SignInWithApple");
  }
  return "https://" + configuration_.domain + "/oauth2/authorize?" + formText(form);
}

bool HostedSignIn::isAnswer(const std::string& address) const {
  // An address without a state yields an empty optional, which never equals the text, so it is no
  // answer.
  return leadsTo(configuration_.signInRedirect, address) && queryValue(address, "state") == state_;
}

bool HostedSignIn::isRefusal(const std::string& address) const {
  // An error that carries our state is an answer, and tokenForm() turns it into an exception. One
  // with a different state is neither an answer nor a refusal.
  return leadsTo(configuration_.signInRedirect, address) && queryValue(address, "error") &&
         !queryValue(address, "state");
}

std::string HostedSignIn::tokenForm(const std::string& answer) const {
  const auto code = queryValue(answer, "code");
  if (!code) {
    // Only "access_denied" counts as the person's own decision; any other error, or none, is
    // reported as other.
    const bool declined = queryValue(answer, "error") == "access_denied";
    throw IdentityClientError(IdentityClientError::Kind::service, "the sign-in page gave no code",
                              declined ? IdentityServiceReason::userCancelled : IdentityServiceReason::other);
  }
  // OAuth demands the same redirect address here as in pageUrl(), though nothing is redirected any
  // more.
  return formText({{"grant_type", "authorization_code"},
                   {"client_id", configuration_.clientId},
                   {"redirect_uri", configuration_.signInRedirect},
                   {"code", *code},
                   {"code_verifier", verifier_}});
}

std::string HostedSignIn::signOutUrl(const NativeCognitoConfiguration& configuration) {
  return "https://" + configuration.domain + "/logout?" +
         formText({{"client_id", configuration.clientId}, {"logout_uri", configuration.signOutRedirect}});
}

std::string HostedSignIn::tokenUrl(const NativeCognitoConfiguration& configuration) {
  return "https://" + configuration.domain + "/oauth2/token";
}

std::string HostedSignIn::renewalForm(const NativeCognitoConfiguration& configuration,
                                      const std::string& refreshToken) {
  // No verifier is needed here: it belongs to the exchange of a code, not to a refresh token.
  return formText({{"grant_type", "refresh_token"},
                   {"client_id", configuration.clientId},
                   {"refresh_token", refreshToken}});
}

}  // namespace velmor
