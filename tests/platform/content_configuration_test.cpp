/*
 * Checks how the content configuration is read from JSON and which addresses it lets through.
 * Refusals are turned into their text, so that a test can compare an accepted address and an error
 * message in the same way. The authentication domain and the API origin have to be bare, while
 * asset links are matched against a list of hosts that may contain wildcards. A bad authentication
 * domain also blocks the approval of assets.
 */
#include "platform/content_configuration.h"

#include <gtest/gtest.h>

#include "core/json.h"
#include "core/offline_error.h"

using namespace velmor;

namespace {

// Only an OfflineError becomes text; a Json::exception, for example, passes through to the test.
std::string outcomeOf(const std::function<std::string()>& call) {
  try {
    return call();
  } catch (const OfflineError& failure) {
    return failure.text();
  }
}

const std::string kNotBare =
    "Native content configuration is invalid: authDomain must be a bare authentication domain.";
const std::string kNotApproved =
    "The content asset is invalid: The asset URL is outside the approved HTTPS hosts.";

}  // namespace

TEST(ContentConfiguration, ShipsWithTheProgram) {
  const auto configuration = ContentHTTPConfiguration::load();
  EXPECT_EQ(configuration.apiOriginURL().text(), "https://api.velmor.test");
  EXPECT_EQ(configuration.approvedAssetURL("https://assets.velmor.test/a?signature=1").host(),
            "assets.velmor.test");
}

TEST(ContentConfiguration, NeedsAnAuthenticationDomain) {
  const auto read = [](const std::string& domain) {
    return outcomeOf([&] {
      // The tested field brings its own leading comma, so an empty string leaves valid JSON
      // without that field.
      const auto text = R"({"apiOrigin": "https://a.test", "assetHosts": [], "cognito": 1)" + domain + "}";
      const auto configuration = ContentHTTPConfiguration::parse(text);
      return *configuration.authDomain + " " + *configuration.authenticationDomain();
    });
  };
  // The field keeps the spelling of the file, while authenticationDomain() gives it in lower case.
  EXPECT_EQ(read(R"(, "authDomain": "Auth.Test")"), "Auth.Test auth.test");
  for (const std::string missing : {"", R"(, "authDomain": null)"}) {
    EXPECT_EQ(read(missing), "Native content configuration is invalid: authDomain is missing.");
  }
  // The empty string at the end is present but malformed, so it gets this message and not the one
  // for a missing domain.
  for (const std::string odd :
       {"a.test/", "a.test:443", "me@a.test", "https://a.test", "a.test?", "a.test#", ""}) {
    EXPECT_EQ(read(R"(, "authDomain": ")" + odd + "\""), kNotBare) << odd;
  }
  // Here assetHosts and cognito are left out, which surfaces as an error of the JSON library and
  // not as an OfflineError.
  EXPECT_THROW(ContentHTTPConfiguration::parse(R"({"apiOrigin": "https://a.test", "authDomain": "a.test"})"),
               Json::exception);
}

TEST(ContentConfiguration, TakesOnlyABareHttpsOrigin) {
  const auto isTaken = [](const std::string& origin) {
    // An origin counts as taken when its text comes back unchanged; the message of a refusal can't
    // equal it.
    return outcomeOf([&] { return ContentHTTPConfiguration{.apiOrigin = origin}.apiOriginURL().text(); }) ==
           origin;
  };
  // Port 443 is the default of https and may be spelled out; 8443 below may not.
  for (const auto* origin : {"https://a.test", "https://a.test/", "https://a.test:443"}) {
    EXPECT_TRUE(isTaken(origin)) << origin;
  }
  // A lone "?" or "#" is enough to spoil an origin, even with nothing after it.
  for (const auto* odd : {"http://a.test", "HTTPS://a.test", "https://a.test:8443", "https://a.test/v1",
                          "https://a.test?", "https://a.test#", "https://me@a.test", "https://", "a.test"}) {
    EXPECT_FALSE(isTaken(odd)) << odd;
  }
  for (const auto* origin : {"https://a.test", "https://a.test/"}) {
    // Whether or not the origin ends in a slash, the joined address has exactly one before the
    // path.
    EXPECT_EQ(ContentHTTPConfiguration{.apiOrigin = origin}.apiAddress("/b?c=d"), "https://a.test/b?c=d");
  }
}

TEST(ContentConfiguration, ApprovesAssetsOfItsHostsOnly) {
  // The authentication domain is also listed as an asset host here, and its link is refused all
  // the same. The mixed case shows that hosts are compared without regard to case.
  const ContentHTTPConfiguration configuration = {.assetHosts = {"Files.test", "auth.test", "*.Cloud.test"},
                                                  .authDomain = "Auth.test"};
  const auto isApproved = [&](const std::string& link) {
    const auto result = outcomeOf([&] { return configuration.approvedAssetURL(link).text(); });
    // Makes sure that a link is refused for its address and not for some other error, which would
    // also give false below.
    EXPECT_TRUE(result == link || result == kNotApproved) << result;
    return result == link;
  };
  // The wildcard covers one label or several in front of cloud.test.
  for (const auto* link : {"https://files.test/a?b=c", "https://FILES.test:443", "https://a.cloud.test/",
                           "https://a.b.cloud.test/"}) {
    EXPECT_TRUE(isApproved(link)) << link;
  }
  // The wildcard covers neither cloud.test itself nor evilcloud.test, which merely ends in the
  // same letters. A host listed without a wildcard does not cover its subdomains.
  for (const auto* link :
       {"https://cloud.test/", "https://evilcloud.test/", "https://a.files.test/", "https://auth.test/",
        "https://files.test/#a", "https://me:pw@files.test/", "https://files.test:444/", "http://files.test/",
        "https://files.test.evil/", "files.test"}) {
    EXPECT_FALSE(isApproved(link)) << link;
  }

  // Filled in directly, the configuration skips parse(), so the bad domain comes to light when an
  // asset is approved, even for a listed host.
  const ContentHTTPConfiguration damaged = {.assetHosts = {"files.test"}, .authDomain = "a/b"};
  EXPECT_EQ(outcomeOf([&] { return damaged.approvedAssetURL("https://files.test/").text(); }), kNotBare);
}
