#include "identity/input_policy.h"

#include <gtest/gtest.h>

#include "core/auth_failure.h"

using namespace velmor;

namespace {

using Policy = NativeAuthInputPolicy;

/// The word for the refused field; empty when the rule accepts.
template <class Rule>
std::string refused(Rule rule) {
  try {
    rule();
    return "";
  } catch (const NativeAuthFailure& failure) {
    return failure.kind() == NativeAuthFailure::Kind::invalidInput ? failure.field() : failure.text();
  }
}

std::string times(std::string_view text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

}  // namespace

TEST(InputPolicy, EmailAddresses) {
  const auto check = [](const std::string& email) { return refused([&] { Policy::validateEmail(email); }); };
  for (const auto& good :
       {std::string("a@b.c"), std::string("é@kanzlei.example"), times("a", 310) + "@law.firm1"}) {
    EXPECT_EQ(check(good), "") << good;
  }
  for (const auto& bad : {std::string(), std::string("a@b"), std::string("a b@c.d"), std::string("@b.c"),
                          std::string("a@b@c.d"), std::string("a@b.c\n"), times("a", 311) + "@law.firm1"}) {
    EXPECT_EQ(check(bad), "email address") << bad;
  }
}

TEST(InputPolicy, PasswordsAreCountedAsAPersonReadsThem) {
  const auto check = [](const std::string& text) { return refused([&] { Policy::validatePassword(text); }); };
  EXPECT_EQ(check("   "), "");
  EXPECT_EQ(check(times("e\u0301", 256)), "");
  EXPECT_EQ(check(times("x", 257)), "password");
  EXPECT_EQ(check(""), "password");
}

TEST(InputPolicy, Codes) {
  const auto check = [](const std::string& code) { return refused([&] { Policy::validateCode(code); }); };
  for (const auto* good : {"123456", "12345678"}) EXPECT_EQ(check(good), "") << good;
  for (const auto* bad : {"12345", "123456789", "12345a", "١٢٣٤٥٦", "123456\n"}) {
    EXPECT_EQ(check(bad), "verification code") << bad;
  }
}

TEST(InputPolicy, LoginHintsAreForGoogleOnly) {
  using enum NativeSignInProvider;
  EXPECT_EQ(Policy::loginHint("ada@firm.test", google), "ada@firm.test");
  EXPECT_EQ(Policy::loginHint("", google), "");
  EXPECT_EQ(Policy::loginHint({}, google), std::nullopt);
  EXPECT_EQ(Policy::loginHint("a\tb", apple), std::nullopt);
  for (const auto& bad : {std::string("a\tb"), std::string("a\u200Db"), times("x", 321)}) {
    EXPECT_EQ(refused([&] { Policy::loginHint(bad, google); }), "login hint");
  }
}

TEST(InputPolicy, RequiredAttributesComeFromTheProvidersList) {
  EXPECT_EQ(Policy::requiredAttributes({}), std::vector<std::string>());
  EXPECT_EQ(Policy::requiredAttributes(R"(["userAttributes.name","custom:team_id"])"),
            (std::vector<std::string>{"name", "custom:team_id"}));
  EXPECT_EQ(Policy::requiredAttributes("[\"custom:" + times("n", 64) + "\"]").size(), 1U);

  std::string seventeen = "[\"a0\"";
  for (int i = 1; i < 17; ++i) seventeen += ",\"a" + std::to_string(i) + "\"";
  for (const auto& bad : {std::string("{}"), std::string("[1]"), std::string("["),
                          std::string(R"(["name","userAttributes.name"])"), std::string(R"(["1st"])"),
                          "[\"" + times("n", 65) + "\"]", seventeen + "]"}) {
    EXPECT_EQ(refused([&] { Policy::requiredAttributes(bad); }),
              "The bundled authentication configuration is missing.")
        << bad;
  }
}

TEST(SignInProvider, IsNamedExactly) {
  EXPECT_EQ(signInProvider("Google"), NativeSignInProvider::google);
  EXPECT_EQ(signInProvider("Apple"), NativeSignInProvider::apple);
  EXPECT_EQ(signInProvider("google"), std::nullopt);
}
