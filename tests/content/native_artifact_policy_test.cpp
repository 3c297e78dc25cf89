/*
 * Checks which addresses a viewer page and an artifact may be fetched from, how a signed link
 * becomes a stable key, and which type a downloaded file is given. The small wrappers turn each
 * policy call into a string, either the accepted value or the reason for refusal, so one
 * comparison covers both outcomes. The cases are mostly tables that pair an input with its exact
 * answer, and many refused inputs differ from an accepted one in a single detail.
 */
#include "content/native_artifact_policy.h"

#include <gtest/gtest.h>

#include "core/offline_error.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::string_literals;

namespace {

// The asset hosts include a wildcard, the bare domain and a foreign host. Being listed is not
// enough for an artifact: the fetch test below expects links to the last two to be refused.
const ContentHTTPConfiguration kConfiguration{
    .apiOrigin = "https://api.velmor.test",
    .assetHosts = {"*.velmor.test", "velmor.test", "files.elsewhere.test"},
    .authDomain = "auth.velmor.test"};

/// The value, or the detail of the refusal.
template <class Call>
std::string answerOf(const Call& call) {
  try {
    return call();
  } catch (const OfflineError& failure) {
    // The fixed prefix is cut off by length and not compared, so the expected texts below hold
    // just the detail. A refusal shorter than the prefix would make substr throw std::out_of_range
    // and fail the test.
    return failure.text().substr("The content asset is invalid: "s.size());
  }
}

std::string viewer(const std::string& path) {
  return answerOf([&] { return NativeArtifactPolicy::viewerURL(path, kConfiguration).text(); });
}
std::string artifact(const std::string& link) {
  return answerOf([&] { return NativeArtifactPolicy::artifactURL(link, kConfiguration).text(); });
}
// The parse result is dereferenced unchecked, so the link passed in must be a valid address.
std::string keyOf(const std::string& link) { return NativeArtifactPolicy::artifactKey(*Url::parse(link)); }

}  // namespace

TEST(ArtifactPolicy, LetsThePageReadOnlyWhatAViewerShows) {
  // Upper case, a query and a negative page number are all accepted, and the answer must repeat
  // the path exactly as it was written.
  for (const auto* path :
       {"/documents/d1/summary", "/Documents/D1/SUMMARY?page=2", "/workspaces/w1/pages/3",
        "/documents/d/pages/-2", "/courtscases/api/cases/c9", "/courtscases/bff/rera/cases/c9/orders",
        "/courtscases/bff/tribunals/cases/c9", "/library/books/b1/refresh-cookie"}) {
    EXPECT_EQ(viewer(path), "https://api.velmor.test"s + path);
  }
  // Encoded forms count as what they decode to: %2E%2e is a parent step and x%2Ftoken hides a
  // token segment. The page number of twenty nines is too large for 64 bits, so it must be refused
  // and not wrap round.
  for (const auto* path : {"/documents/summary", "/profile/p1/summary", "/documents/d1/token/summary",
                           "/documents/d1/summary/../view", "/documents/d1/summary/%2E%2e/view",
                           "/documents/d1/x%2Ftoken/summary", "/documents/d1/pages/x",
                           "/documents/d1/pages/99999999999999999999", "/documents/d1/delete",
                           "/courtscases/api/cases/c9/orders", "/courtscases/bff/other/cases/c9",
                           "/courtscases/bff/rera/cases/c9/documents"}) {
    EXPECT_EQ(viewer(path), "Only viewer GET endpoints can prime artifact access.") << path;
  }
  // The long path has 11 + 8174 + 8 = 8193 bytes, one more than 8 KiB. These paths fail on their
  // form, which gives a different message from a well-formed path to the wrong endpoint.
  for (const auto& path : {"documents/d1/summary"s, "//documents/d1/summary"s, "/documents/d1/summary#a"s,
                           "/documents/" + std::string(8174, 'x') + "/summary"}) {
    EXPECT_EQ(viewer(path), "Invalid viewer endpoint.") << path.substr(0, 40);
  }
  // The path alone would pass, so the refusal comes from the parameter, whose name is matched
  // whatever its case.
  EXPECT_EQ(viewer("/documents/d1/summary?Access_Token=1"), "Credential parameters are not permitted.");
}

TEST(ArtifactPolicy, FetchesOnlyFromTheContentHostsOfTheService) {
  const auto link = "https://assets.velmor.test/a/page.png?Signature=x"s;
  EXPECT_EQ(artifact(link), link);
  // The ending is judged after decoding and without regard to case: .sv%67 is .svg. A .png in the
  // query does not help a path that ends in .html.
  for (const auto* other :
       {"https://velmor.test/a.png", "https://API.velmor.test/a.png", "https://files.elsewhere.test/a.png",
        "https://assets.velmor.test/a.JS", "https://assets.velmor.test/a.sv%67",
        "https://assets.velmor.test/a.html?x=.png"}) {
    EXPECT_EQ(artifact(other), "Only Velmor.Law JSON, image and PDF CDN artifacts are permitted.") << other;
  }
  for (const auto* other : {"https://auth.velmor.test/a.png", "http://assets.velmor.test/a.png"}) {
    EXPECT_EQ(artifact(other), "The asset URL is outside the approved HTTPS hosts.") << other;
  }
}

TEST(ArtifactPolicy, KnowsAnArtifactUnderAllItsSignedLinks) {
  const auto plain = "https://assets.velmor.test/a.png"s;
  // When every parameter belongs to the signature, the question mark goes too, so the key equals
  // the plain link.
  EXPECT_EQ(keyOf(plain + "?Expires=1&SIGNATURE=a&Key-Pair-Id=b"), plain);
  // Parameters outside the signature stay in their order, because they may select different
  // content.
  EXPECT_EQ(keyOf(plain + "?v=2&Signature=a&w=3"), plain + "?v=2&w=3");
}

TEST(ArtifactPolicy, BelievesTheBytesAndNotTheirName) {
  const TemporaryFolder folder;
  const auto type = [&](const std::string& bytes, const std::string& declared, std::uintmax_t size = 0) {
    const auto file = folder.write("artifact", bytes);
    // Growing the file keeps its first bytes and fills the rest with zeros, so the size limits are
    // tested without building large strings. Size 0 leaves the file as written.
    if (size > 0) std::filesystem::resize_file(file, size);
    return answerOf([&] { return NativeArtifactPolicy::validatedMIMEType(file, declared); });
  };
  const auto notPermitted = "The artifact type or size is not permitted."s;
  const auto unknown = "The artifact bytes are not a supported image or JSON document."s;
  // The s suffix keeps the four zero bytes; as a plain C string the text would end after RIFF. The
  // full header has 12 bytes, and the row with 11 must fail.
  const auto webp = "RIFF\0\0\0\0WEBP"s;
  // The bytes win over a wrong declaration: JPEG bytes declared as PNG are image/jpeg. The
  // declaration still matters for refusals, since 42 passes as JSON when nothing is declared but
  // not when an image is.
  const struct {
    std::string bytes, declared, answer;
    // Images may have 32 MiB (33,554,432 bytes) and PDFs 128 MiB (134,217,728), each tested at the
    // limit and one byte above. An oversized GIF gets a different message depending on whether its
    // type was declared.
    std::uintmax_t size = 0;
  } rows[] = {
      {"42", "text/json", "application/json"},
      {"42", "", "application/json"},
      {"42", "image/png", unknown},
      {"%PDF-1", "application/pdf", "application/pdf"},
      {"%PDF-1", "image/gif", "application/pdf"},
      {"<html>", "application/pdf", "The PDF header is invalid."},
      {"\xFF\xD8\xFF", "Image/PNG", "image/jpeg"},
      {webp, "image/webp", "image/webp"},
      {webp.substr(0, 11), "image/webp", unknown},
      {"RIFF", "image/webp", unknown},
      {"MM\0*"s, "application/octet-stream", "image/tiff"},
      {"<svg", "image/svg+xml", notPermitted},
      {"GIF89a", "image/gif", "image/gif", 33'554'432},
      {"GIF89a", "image/gif", notPermitted, 33'554'433},
      {"GIF89a", "", "The artifact exceeds its image limit.", 33'554'433},
      {"%PDF-1", "", "application/pdf", 134'217'728},
      {"%PDF-1", "", notPermitted, 134'217'729},
  };
  for (const auto& row : rows) EXPECT_EQ(type(row.bytes, row.declared, row.size), row.answer) << row.declared;
}

TEST(ArtifactPolicy, PassesOnWhyTheViewerRefused) {
  EXPECT_EQ(NativeArtifactHTTPError(404, {{"message", "Gone."}}).text(), "Gone.");
  // A message that is not a string is ignored, and the text falls back to the status code.
  EXPECT_EQ(NativeArtifactHTTPError(500, {{"message", 1}}).text(), "The viewer request failed (500).");
}
