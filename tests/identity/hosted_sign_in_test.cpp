#include "identity/hosted_sign_in.h"

#include <gtest/gtest.h>

#include <map>

#include "core/url.h"
#include "identity/identity_error.h"
#include "platform/crypto.h"

using namespace velmor;

namespace {

const NativeCognitoConfiguration kConfiguration{.region = "eu-west-1",
                                                .userPoolId = "eu-west-1_Pool",
                                                .clientId = "client",
                                                .identityPoolId = "",
                                                .domain = "sign-in.firm.test",
                                                .signInRedirect = "velmorlaw://callback",
                                                .signOutRedirect = "velmorlaw://signout",
                                                .scopes = {"openid", "email", "profile"}};

std::map<std::string, std::string> items(const std::string& url) {
  std::map<std::string, std::string> all;
  for (const auto& item : Url::parse(url)->queryItems()) all[item.name] = item.value.value();
  return all;
}

HostedSignIn signIn(NativeSignInProvider provider, std::optional<std::string> hint = {}) {
  return {kConfiguration, provider, std::move(hint)};
}

}  // namespace

TEST(HostedSignIn, AsksForACodeThatOnlyItCanUse) {
  const auto attempt = signIn(NativeSignInProvider::google, "ada+law@firm.test");
  EXPECT_TRUE(attempt.pageUrl().starts_with("https://sign-in.firm.test/oauth2/authorize?"));
  EXPECT_NE(attempt.pageUrl().find("login_hint=ada%2Blaw%40firm.test"), std::string::npos);
  auto asked = items(attempt.pageUrl());
  const auto state = asked.at("state");
  const auto challenge = asked.at("code_challenge");
  for (const auto* random : {"state", "code_challenge"}) asked.erase(random);
  EXPECT_EQ(asked, (std::map<std::string, std::string>{{"response_type", "code"},
                                                       {"client_id", "client"},
                                                       {"redirect_uri", "velmorlaw://callback"},
                                                       {"scope", "openid email profile"},
                                                       {"code_challenge_method", "S256"},
                                                       {"identity_provider", "Google"},
                                                       {"prompt", "select_account"},
                                                       {"login_hint", "ada+law@firm.test"}}));

  auto form = items("x:?" + attempt.tokenForm("velmorlaw://callback?code=a%2Bb&state=" + state));
  const auto verifier = form.extract("code_verifier").mapped();
  EXPECT_EQ(form, (std::map<std::string, std::string>{{"grant_type", "authorization_code"},
                                                      {"client_id", "client"},
                                                      {"redirect_uri", "velmorlaw://callback"},
                                                      {"code", "a+b"}}));
  EXPECT_GE(verifier.size(), 43U);
  EXPECT_EQ(base64(sha256(viewOf(verifier))).substr(0, 10), [&] {
    auto standard = challenge.substr(0, 10);
    for (auto& c : standard) c = c == '-' ? '+' : c == '_' ? '/' : c;
    return standard;
  }());
}

TEST(HostedSignIn, AppleGetsNeitherHintNorPrompt) {
  const auto asked = items(signIn(NativeSignInProvider::apple, "ada@firm.test").pageUrl());
  EXPECT_EQ(asked.at("identity_provider"), "SignInWithApple");
  EXPECT_EQ(asked.count("login_hint") + asked.count("prompt"), 0U);
}

TEST(HostedSignIn, CountsAnAnswerOnlyWithItsState) {
  const auto attempt = signIn(NativeSignInProvider::google);
  const auto state = items(attempt.pageUrl()).at("state");
  EXPECT_TRUE(attempt.isAnswer("velmorlaw://callback?code=1&state=" + state));
  EXPECT_TRUE(attempt.isAnswer("velmorlaw://callback/?error=access_denied&state=" + state));
  const auto other = items(signIn(NativeSignInProvider::google).pageUrl()).at("state");
  for (const auto& address :
       {"velmorlaw://callback?code=1&state=" + other, std::string("velmorlaw://callback?code=1"),
        "velmorlaw://signout?code=1&state=" + state, "velmorlaw://callback.evil?state=" + state,
        "velmorlaw://callback/other?state=" + state}) {
    EXPECT_FALSE(attempt.isAnswer(address)) << address;
  }
}

TEST(HostedSignIn, TellsADeclinedSignInFromAFault) {
  const auto reason = [](const std::string& answer) {
    try {
      (void)signIn(NativeSignInProvider::google).tokenForm(answer);
    } catch (const IdentityClientError& error) {
      return error.reason();
    }
    return std::optional<IdentityServiceReason>();
  };
  EXPECT_EQ(reason("velmorlaw://callback?error=access_denied"), IdentityServiceReason::userCancelled);
  EXPECT_EQ(reason("velmorlaw://callback?error=server_error"), IdentityServiceReason::other);
}
