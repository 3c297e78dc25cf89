/*
 * Checks which addresses NativeLinkPolicy turns into a path of the app, and in which form. The
 * tables hold pairs of link and expected path; linkPath parses the link and asks the policy, and
 * expectPaths compares. Every accepted path is sent through the policy a second time and must come
 * out unchanged, so results can be stored and checked again later.
 */
#include "core/native_link_policy.h"

#include <gtest/gtest.h>

using namespace velmor;

namespace {

const std::string kUuid = "0A1B2C3D-0000-4000-8000-00000000ABCD";
const std::string kDigest(64, 'a');
const std::string kRefused = "refused";

/// What becomes of an address of the service, given without its origin, or of any whole address.
std::string linkPath(const std::string& text) {
  // Text with a leading slash is appended to the origin, so "//ask" tests a double slash in the
  // path and not another host.
  const auto url = Url::parse(text.starts_with('/') ? "https://app.velmor.test" + text : text);
  // A parse failure gives its own text, so it cannot pass for a refusal by the policy.
  return url ? NativeLinkPolicy::path(*url).value_or(kRefused) : "no URL";
}

struct Case {
  std::string link;
  std::string path;
};

void expectPaths(const std::vector<Case>& cases) {
  for (const auto& [link, path] : cases) {
    EXPECT_EQ(linkPath(link), path) << link;
    if (path != kRefused) EXPECT_EQ(linkPath(path), path) << "an accepted path must be accepted as it is";
  }
}

}  // namespace

TEST(NativeLinkPolicy, AcceptsOnlyTheServiceAndOurOwnScheme) {
  expectPaths({
      {"https://app.velmor.test/", "/ask"},
      {"HTTPS://APP.Velmor.Test/library", "/library"},
      {"https://app.velmor.test", kRefused},
      {"https://app.velmor.test:443/", kRefused},
      {"https://me@app.velmor.test/", kRefused},
      {"http://app.velmor.test/", kRefused},
      {"https://app.velmor.test.other.test/ask", kRefused},
      {"velmorlaw://ask", "/ask"},
      {"velmorlaw://ask/", "/ask"},
      {"velmorlaw:///ask", "/ask"},
      {"VelmorLaw://library?tab=x", "/library?tab=x"},
      {"velmorlaw:ask", kRefused},
      {"velmorlaw://callback?code=x", kRefused},
      {"velmorlaw:///callback", kRefused},
      {"velmorlaw://signout/", kRefused},
  });
  // The callback is refused as a path above because it is recognised separately, and only in the
  // app's own scheme.
  EXPECT_TRUE(NativeLinkPolicy::isAuthCallback(*Url::parse("velmorlaw://callback/?code=x")));
  EXPECT_FALSE(NativeLinkPolicy::isAuthCallback(*Url::parse("https://app.velmor.test/callback")));
}

TEST(NativeLinkPolicy, AcceptsOnlyKnownPathsAndKeepsTheirEscapes) {
  // The longest accepted path has 4096 bytes: "/ask/" is 5, so 4091 more pass and 4092 do not.
  // Escapes stay as written, as in a%20b, except that /integrations%2Fcompleted is decoded, while
  // the fragment is dropped. A digest date needs two digits for day and month; 1-2-2024 loses the
  // query but keeps the page.
  expectPaths({
      {"/ask/", "/ask/"},
      {"/ask//x", "/ask//x"},
      {"/Ask", kRefused},
      {"/admin", kRefused},
      {"/library/a%20b#part", "/library/a%20b"},
      {"/ask/../profile", kRefused},
      {"/ask/%2E%2E/profile", kRefused},
      {"/a%3Fb", kRefused},
      {"/%2F%2Fevil", kRefused},
      {"//ask", kRefused},
      {"/ask%5Cx", kRefused},
      {"/ask%0A", kRefused},
      {"/ask%E2%80%8B", kRefused},
      {"/ask%FF", kRefused},
      {"/ask%2", kRefused},
      {"/integrations%2Fcompleted", "/integrations/completed"},
      {"/mobile/content", "/mobile/content"},
      {"/mobile/other", kRefused},
      {"/notifications/settings?tab=email", "/notifications/settings"},
      {"/notifications%2Fsettings", kRefused},
      {"/daily-digest?date=01-02-2024&tab=x", "/india-courts/digest?date=01-02-2024"},
      {"/daily%2Ddigest", kRefused},
      {"/india-courts/digest?date=1-2-2024", "/india-courts/digest"},
      {"/india-courts/digest/settings?tab=x", "/india-courts/digest/settings?tab=x"},
      {"/ask/result/" + kUuid + "?tab=x", "/ask/result/" + kUuid},
      {"/ask/result/" + kUuid + "/", kRefused},
      {"/ask/result/abc", kRefused},
      {"/ask/result", kRefused},
      {"/ask/" + std::string(4091, 'x'), "/ask/" + std::string(4091, 'x')},
      {"/ask/" + std::string(4092, 'x'), kRefused},
  });
}

TEST(NativeLinkPolicy, FiltersTheQueryItemByItem) {
  const std::string whole =
      "/ask?conversation_id=" + kUuid + "&conversation_version=3&source=conversation&tab=x";
  // An unacceptable item is left out and the page still opens. A version must be a positive number
  // that fits 64 signed bits, and 9223372036854775808 is one too many. A returnPath is itself
  // rewritten by the policy, so /daily-digest comes out as /india-courts/digest. Values may have
  // up to 2048 bytes.
  expectPaths({
      {whole, whole},
      {"/ask?conversation_version=+3&case_id=1&source=mail&tab=x", "/ask?conversation_version=+3&tab=x"},
      {"/ask?conversation_version=0", "/ask"},
      {"/ask?conversation_version=-2", "/ask"},
      {"/ask?conversation_version=+-2", "/ask"},
      {"/ask?conversation_version=3a", "/ask"},
      {"/ask?conversation_version=9223372036854775808", "/ask"},
      {"/library?case_id=" + kUuid, "/library"},
      {"/library?tab&id=&id=2&script=x", "/library?id=&id=2"},
      {"/library?id=a%0Ab&tab=%26", "/library?tab=%26"},
      {"/library?returnTo=/ask%3Fx%3D1&returnPath=/daily-digest", "/library?returnPath=/india-courts/digest"},
      {"/library?returnTo=https://other.test", "/library"},
      {"/library?id=" + std::string(2048, 'x'), "/library?id=" + std::string(2048, 'x')},
      {"/library?id=" + std::string(2049, 'x'), "/library"},
  });
}

TEST(NativeLinkPolicy, RefusesAResearchLinkWithOneWrongPart) {
  const std::string run = "/research/scc/run-1";
  const std::string finding = "finding=" + kUuid;
  const std::string source = "source=source-" + kDigest;
  const std::string passage = "passage=" + kDigest;
  // Here one wrong item refuses the whole link, while unknown items such as tab are only left out.
  // A finding is required exactly once, and a passage needs its source. The output order is
  // finding, source, passage, whatever the order of the input. Without a run name, /research/scc
  // is an ordinary page whose query is filtered.
  expectPaths({
      {run + "?" + finding, run + "?" + finding},
      {run + "?" + passage + "&tab=x&" + source + "&" + finding,
       run + "?" + finding + "&" + source + "&" + passage},
      {run + "?finding=" + kDigest, run + "?finding=" + kDigest},
      {run + "?finding=" + std::string(64, 'A'), kRefused},
      {run + "?" + finding + "&" + passage, kRefused},
      {run + "?" + finding + "&" + finding, kRefused},
      {run + "?" + finding + "&source", kRefused},
      {run + "?" + source, kRefused},
      {run, kRefused},
      {run + "/x?" + finding, kRefused},
      {"/research/scc/" + std::string(128, 'x') + "?" + finding,
       "/research/scc/" + std::string(128, 'x') + "?" + finding},
      {"/research/scc/" + std::string(129, 'x') + "?" + finding, kRefused},
      {"/research/scc?tab=x&finding=1", "/research/scc?tab=x"},
  });
}
