/*
 * Checks the rules that decide which addresses count as the app itself, as a sign-in route, as fit
 * for the system to open or as the research site, and how requests and options are read. The
 * address rules run through one helper that parses each text and compares the answer with the
 * table. The remaining tests also fix which kind of exception a refusal raises.
 */
#include "core/desktop_policy.h"

#include <gtest/gtest.h>

#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "core/update_failure.h"

using namespace velmor;

namespace {

struct Case {
  const char* url;
  bool accepted;
};

template <class Rule>
void expectAnswers(Rule rule, const std::vector<Case>& cases) {
  for (const auto& [text, accepted] : cases) {
    // An address that does not parse makes value() throw, so each false in the tables is the
    // rule's own answer and not a parsing failure.
    const Url url = Url::parse(text).value();
    EXPECT_EQ(rule(url), accepted) << text;
  }
}

}  // namespace

TEST(DesktopPolicy, KnowsTheLocalOriginExactly) {
  // Nothing is normalised before comparing: a port of 0, an empty user before the @, an encoded
  // letter or upper case each make it a different origin. Path, query and fragment do not matter.
  expectAnswers(DesktopPolicy::isLocalOrigin, {
                                                  {"capacitor://localhost/", true},
                                                  {"capacitor://localhost/index.html?x=1#y", true},
                                                  {"capacitor://localhost:0/", false},
                                                  {"capacitor://a@localhost/", false},
                                                  {"capacitor://@localhost/", false},
                                                  {"capacitor://LOCALHOST/", false},
                                                  {"capacitor://%6Cocalhost/", false},
                                                  {"CAPACITOR://localhost/", false},
                                                  {"https://localhost/", false},
                                                  {"capacitor:/localhost/", false},
                                              });
  // An empty address must be answered with false and not fail.
  EXPECT_FALSE(DesktopPolicy::isLocalOrigin({}));
}

TEST(DesktopPolicy, TellsAppPagesFromSignInRoutes) {
  // The path is decoded and resolved before it is compared, so sign%69n and x/../signin both count
  // as signin. Whole segments are compared, which keeps /signing an app page, while anything below
  // gdrive-callback is still a sign-in route.
  expectAnswers(DesktopPolicy::isAppPage, {
                                              {"capacitor://localhost/", true},
                                              {"capacitor://localhost/signing", true},
                                              {"capacitor://localhost/SignIn", false},
                                              {"capacitor://localhost/sign%69n", false},
                                              {"capacitor://localhost/x/../signin", false},
                                              {"capacitor://localhost/gdrive-callback/x", false},
                                              {"https://localhost/", false},
                                          });
}

TEST(DesktopPolicy, LetsTheSystemOpenOnlySafeSchemes) {
  // A port is allowed for https, but any user or password is not, even a password with an empty
  // user name.
  expectAnswers(DesktopPolicy::isAllowedExternalURL, {
                                                         {"https://other.test:8443/x", true},
                                                         {"mailto:a@b.test", true},
                                                         {"tel:+911234", true},
                                                         {"http://other.test/", false},
                                                         {"HTTPS://other.test/", false},
                                                         {"https://a@other.test/", false},
                                                         {"https://:p@other.test/", false},
                                                         {"file:///etc/passwd", false},
                                                     });
}

TEST(DesktopPolicy, KnowsTheResearchSiteAndItsBlobs) {
  // The host is matched in any case, yet an explicit :443 is refused although it is the default
  // port of https.
  const std::vector<Case> addresses = {
      {"https://www.research-site.test/a?b", true},   {"https://WWW.Research-Site.test/", true},
      {"https://www.research-site.test:443/", false}, {"http://www.research-site.test/", false},
      {"https://research-site.test/", false},         {"https://a@www.research-site.test/", false}};
  expectAnswers(DesktopPolicy::isResearchSiteURL, addresses);
  // The wider rule must give the same answers for ordinary addresses; it differs only for blobs.
  expectAnswers(DesktopPolicy::isResearchSiteOrBlobURL, addresses);
  // A blob is judged by the address after its prefix. The prefix is removed once, so a blob inside
  // a blob is refused, as is one with nothing behind it.
  const std::vector<Case> blobs = {{"blob:https://www.research-site.test/1-2", true},
                                   {"blob:capacitor://localhost/x", false},
                                   {"blob:blob:https://www.research-site.test/1-2", false},
                                   {"blob:", false}};
  expectAnswers(DesktopPolicy::isResearchSiteOrBlobURL, blobs);
  // The narrower rule does not look inside a blob, even one that belongs to the site.
  EXPECT_FALSE(DesktopPolicy::isResearchSiteURL(Url::parse(blobs[0].url)));
}

TEST(DesktopPolicy, NamesTheFileOfARequest) {
  const auto file = [](const char* path) {
    // The path is joined directly to the host, so ":0/a" below becomes a port and not part of the
    // path.
    return DesktopPolicy::assetPath(*Url::parse(std::string("capacitor://localhost") + path));
  };
  EXPECT_EQ(file(""), "index.html");
  // A path of nothing but slashes names the start page too, and the query is ignored.
  EXPECT_EQ(file("//?x"), "index.html");
  EXPECT_EQ(file("/assets/a%20b.js?x=1"), "assets/a b.js");
  // These fail with OfflineError: an encoded backslash, a zero byte, a byte that is not UTF-8 and
  // an origin with a port.
  for (const auto* path : {"/a%5Cb", "/a%00", "/a%FF", ":0/a"})
    EXPECT_THROW(file(path), OfflineError) << path;
  // These decode properly but break the rules for relative file paths, which raise UpdateFailure
  // instead: a parent step, a name starting with a dot and an empty last segment. Callers that
  // catch one type will not see the other.
  for (const auto* path : {"/a/%2E%2E/b", "/.env", "/a/"}) EXPECT_THROW(file(path), UpdateFailure) << path;
}

TEST(DesktopPolicy, ReadsOptionsByTheirType) {
  // The two long texts lie on either side of the default limit of 8192.
  const Json options = {{"text", std::string(8192, 'x')},
                        {"long", std::string(8193, 'x')},
                        {"accent", "\u00E9"},
                        {"empty", ""},
                        {"number", 1},
                        {"null", nullptr},
                        {"flag", false},
                        {"quoted", "false"}};
  EXPECT_EQ(DesktopPolicy::requiredString("text", options).size(), 8192U);
  // The limit counts bytes and not characters: this single letter takes two bytes in UTF-8, so it
  // passes with 2 and fails with 1.
  EXPECT_EQ(DesktopPolicy::requiredString("accent", options, 2), "\u00E9");
  EXPECT_THROW(DesktopPolicy::requiredString("accent", options, 1), DesktopFailure);
  for (const auto* key : {"long", "empty", "number", "null", "missing"}) {
    EXPECT_THROW(DesktopPolicy::requiredString(key, options), DesktopFailure) << key;
  }
  // A flag that is present and false must stay distinct from a missing one, which gives nullopt.
  EXPECT_EQ(optionalFlag(options, "flag"), false);
  // Values are not converted, so neither the text "false" nor the number 1 is read as a flag.
  for (const auto* key : {"quoted", "number", "null", "missing"})
    EXPECT_EQ(optionalFlag(options, key), std::nullopt);
  // An empty text is a value here, whereas requiredString refuses it.
  EXPECT_EQ(optionalText(options, "empty"), "");
  EXPECT_EQ(optionalText(options, "flag"), std::nullopt);
}
