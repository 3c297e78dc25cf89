#include "identity/cognito_configuration.h"

#include <gtest/gtest.h>

using namespace velmor;

namespace {

Json sample() {
  return Json::parse(R"({
    "authDomain": "Auth.Example.test",
    "apiOrigin": "https://api.example.test",
    "cognito": {
      "region": "eu-west-1",
      "userPoolId": "eu-west-1_AbC123",
      "clientId": "client1",
      "identityPoolId": "eu-west-1:01234567-89ab-CDEF-0123-456789abcdef",
      "domain": "auth.example.test",
      "signInRedirect": "velmorlaw://callback",
      "signOutRedirect": "velmorlaw://signout",
      "scopes": ["profile", "openid", "email", "phone"]
    }
  })");
}

/// What the error names when one value of the "cognito" object is replaced, or empty when it is accepted.
std::string faultWith(const char* key, const Json& value) {
  auto form = sample();
  form["cognito"][key] = value;
  if (std::string(key) == "domain") form["authDomain"] = value;
  try {
    NativeCognitoConfiguration::parse(form.dump());
    return "";
  } catch (const NativeCognitoConfigurationError& error) {
    return error.text();
  }
}

std::string naming(const std::string& detail) {
  return "The native Cognito configuration is missing or invalid: " + detail + ".";
}

}  // namespace

TEST(CognitoConfiguration, TheProgramsOwnIsValidAndGoesToThePage) {
  const auto payload = NativeCognitoConfiguration::load().payload();
  EXPECT_EQ(payload.size(), 8U);
  EXPECT_EQ(payload["domain"], "auth.velmor.test");
  EXPECT_EQ(payload["signInRedirect"], "velmorlaw://callback");
}

TEST(CognitoConfiguration, AcceptsAndRefuses) {
  const std::string longName(64, 'a');
  const struct {
    const char* key;
    Json value;
    const char* fault;
  } cases[] = {
      {"region", "EU-west-1", "region"},
      {"region", "eu-west", "region"},
      {"region", " eu-west-1", "region"},
      {"userPoolId", "us-east-1_AbC123", "userPoolId"},
      {"userPoolId", "eu-west-1_" + std::string(46, 'a'), "userPoolId"},
      {"userPoolId", "eu-west-1_" + std::string(45, 'a'), nullptr},
      {"clientId", nullptr, "clientId"},
      {"clientId", "with space", "clientId"},
      {"identityPoolId", "eu-west-1:0123456z-89ab-cdef-0123-456789abcdef", "identityPoolId"},
      {"domain", "localhost", "domain"},
      {"domain", "auth.example.", "domain"},
      {"domain", "192.0.2.1", "domain"},
      {"domain", "-auth.example", "domain"},
      {"domain", longName + ".test", "domain"},
      {"domain", longName.substr(1) + ".test", nullptr},
      {"domain", "a.b1", nullptr},
      {"signInRedirect", "velmorlaw://elsewhere", "redirects"},
      {"signOutRedirect", "", "signOutRedirect"},
      {"scopes", {"openid", "email"}, "scopes"},
      {"scopes", {"openid", "email", "profile", "email"}, "scopes"},
      {"scopes", {"openid", "email", "profile", "two words"}, "scopes"},
      {"scopes", {"openid", "email", "profile"}, nullptr},
  };
  for (const auto& [key, value, fault] : cases) {
    EXPECT_EQ(faultWith(key, value), fault ? naming(fault) : "") << key << " " << value;
  }
}

TEST(CognitoConfiguration, RefusesAnotherAuthenticationDomainAndAnOversizedFile) {
  auto form = sample();
  form["authDomain"] = "other.example.test";
  EXPECT_THROW(NativeCognitoConfiguration::parse(form.dump()), NativeCognitoConfigurationError);
  EXPECT_THROW(NativeCognitoConfiguration::parse(std::string(65'537, ' ')), NativeCognitoConfigurationError);
}

TEST(CognitoConfiguration, TheBindingKeyForgetsTheOrderOfScopes) {
  const auto configuration = NativeCognitoConfiguration::parse(sample().dump());
  EXPECT_EQ(configuration.bindingKey(),
            "https://cognito-idp.eu-west-1.identity.test/eu-west-1_AbC123|client1|"
            "eu-west-1:01234567-89ab-CDEF-0123-456789abcdef|auth.example.test|velmorlaw://callback|"
            "velmorlaw://signout|email|openid|phone|profile");
}
