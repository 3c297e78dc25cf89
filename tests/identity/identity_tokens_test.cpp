#include "identity/identity_tokens.h"

#include <gtest/gtest.h>

#include "core/auth_failure.h"
#include "identity/identity_error.h"
#include "platform/crypto.h"

using namespace velmor;

namespace {

const Json kAccess = {{"token_use", "access"}, {"iss", "https://pool"}, {"client_id", "us"},
                      {"sub", "ada"},          {"iat", 1000},           {"exp", 4600}};
const Json kIdentity = {{"token_use", "id"}, {"iss", "https://pool"}, {"aud", "us"},
                        {"sub", "ada"},      {"iat", 1000},           {"exp", 1300}};

std::string token(const Json& claims) {
  auto body = base64(viewOf(claims.dump()));
  body.erase(body.find_last_not_of('=') + 1);
  return "e30." + body + ".c2lnbmF0dXJl";
}

void check(const Json& access, const Json& identity) {
  requireOwnTokens({.accessToken = token(access), .idToken = token(identity)}, "https://pool", "us");
}

Json with(Json claims, const char* name, const Json& value) {
  claims[name] = value;
  return claims;
}

}  // namespace

TEST(IdentityTokens, AreBelievedOnlyFromOurPoolForThisProgram) {
  EXPECT_NO_THROW(check(kAccess, kIdentity));
  EXPECT_THROW(check(kIdentity, kAccess), IdentityClientError);
  const std::pair<const char*, Json> others[] = {
      {"token_use", "refresh"}, {"iss", "https://other"}, {"iss", nullptr}, {"exp", 1000}, {"exp", "soon"}};
  for (const auto& [name, value] : others) {
    EXPECT_THROW(check(with(kAccess, name, value), kIdentity), IdentityClientError) << name << value;
    EXPECT_THROW(check(kAccess, with(kIdentity, name, value)), IdentityClientError) << name << value;
  }
  EXPECT_THROW(check(with(kAccess, "client_id", "them"), kIdentity), IdentityClientError);
  EXPECT_THROW(check(kAccess, with(kIdentity, "aud", "them")), IdentityClientError);
  EXPECT_THROW(check(kAccess, with(kIdentity, "sub", "eve")), NativeAuthFailure);
}

TEST(IdentityTokens, HoldAsLongAsTheShorterOfBoth) {
  EXPECT_EQ(lifetime({.accessToken = token(kAccess), .idToken = token(kIdentity)}), std::chrono::minutes(5));
}

TEST(IdentityTokens, RefuseWhatIsNoToken) {
  for (const auto* text : {"", "a.b", "e30.!!.x", "e30.W10.x", "e30.e30", "e30.e30.x.y"}) {
    EXPECT_THROW((void)tokenClaims(text), IdentityClientError) << text;
  }
}
