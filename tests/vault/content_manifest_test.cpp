/*
 * Breaks one rule at a time in a valid resource or manifest and compares the name of the rule that
 * validation reports. The tables change a fresh value per row and pass it to verdict(), which
 * turns the thrown failure into a short text. The keys that name a resource and the exact sealed
 * sizes are checked against fixed values.
 */
#include "vault/content_manifest.h"

#include <gtest/gtest.h>

#include <functional>

#include "core/offline_error.h"

using namespace velmor;

namespace {

ContentResource resourceOf(std::string kind, std::string id) {
  return {.kind = std::move(kind), .id = std::move(id)};
}
ContentAsset page(std::string id, std::optional<std::int64_t> number = {}) {
  return {.id = std::move(id),
          .role = "page",
          .url = "https://assets.test/1",
          .mimeType = "text/plain; charset=utf-8",
          .sizeBytes = 10,
          .pageNumber = number};
}
/// Three pages out of order, complete and ready.
ContentManifest complete() {
  // The owner must be the "ada" that verdict() validates for.
  ContentManifest manifest{.ownerId = "ada", .resource = resourceOf("judgment", "J1")};
  manifest.resource.revision = "r1";
  manifest.resource.processingStatus = "ready";
  // The count must match the number of page assets, so a row that removes one breaks this rule.
  manifest.resource.requiredArtifactCounts = {{"page", 3}};
  // The order shows that positions are checked as a set. It also makes assets[1] the page "a",
  // which the rows below change.
  manifest.assets = {page("b", 2), page("a", 1), page("c", 3)};
  return manifest;
}

/// What is wrong with it: the failure's text after its colon, or "valid".
std::string verdict(const std::function<void()>& validate) {
  try {
    validate();
    return "valid";
  } catch (const OfflineError& failure) {
    EXPECT_STREQ(failure.code(), "INVALID_MANIFEST");
    // For a broken asset this text is the asset's id, which is why many rows expect just "a".
    return failure.text().substr(failure.text().find(": ") + 2);
  }
}
std::string verdict(const ContentResource& resource) {
  return verdict([&] { resource.validate(); });
}
std::string verdict(const ContentManifest& manifest, bool requireReady = true) {
  return verdict([&] { manifest.validate("ada", requireReady); });
}
std::string times(int count, const char* text) {
  std::string all;
  for (int i = 0; i < count; ++i) all += text;
  return all;
}

}  // namespace

TEST(ContentResource, KeysNameItWithAndWithoutItsCase) {
  // printf 'judgment\0J1\0\0' | sha256sum, and with one NUL less.
  EXPECT_EQ(resourceOf("judgment", "J1").storageKey(),
            "7152b6f52139e4cf1e5b9bdb8b7695f527ec261c14a167730db91a7582d994cb");
  EXPECT_EQ(resourceOf("judgment", "J1").scopeKey(),
            "24d2233aed21e67d735c7ac2d1c6594fc8599bfdaf3ceb32b81521b2eb5d0a44");
  ContentResource inCase = resourceOf("judgment", "J1");
  inCase.caseId = "C";
  EXPECT_NE(inCase.storageKey(), resourceOf("judgment", "J1").storageKey());
  // The scope key leaves the case out, so the same document in two cases has two storage keys but
  // one scope key.
  EXPECT_EQ(inCase.scopeKey(), resourceOf("judgment", "J1").scopeKey());
}

TEST(ContentResource, ValidatesItsIdentity) {
  // The accented letter is two code points and three bytes, so 1,024 of them are 3,072 bytes and
  // still valid: the limit counts characters as a reader sees them. A NUL is refused in an id, as
  // the keys use it to separate their fields. A court matter needs a known prefix, one colon and a
  // remainder without slashes, backslashes or control characters.
  const struct {
    const char* kind;
    std::string id;
    const char* verdict;
  } rows[] = {
      {"judgment", times(1024, "e\u0301"), "valid"},
      {"judgment", times(1025, "x"), "resource identity"},
      {"judgment", "", "resource identity"},
      {"judgment", std::string("a\0b", 3), "resource identity"},
      {"invoice", "1", "resource identity"},
      {"courtMatter", "rera:MH-123", "valid"},
      {"courtMatter", "rera::x", "court matter identity"},
      {"courtMatter", "rera:", "court matter identity"},
      {"courtMatter", "court_case:a/b", "court matter identity"},
      {"courtMatter", "court_case:a\\b", "court matter identity"},
      {"courtMatter", "court_case:a\tb", "court matter identity"},
      {"courtMatter", "other:x", "court matter identity"},
      {"documentSearch", "q", "document searches require a case or workspace context"},
  };
  for (const auto& row : rows) EXPECT_EQ(verdict(resourceOf(row.kind, row.id)), row.verdict) << row.id;

  ContentResource search = resourceOf("documentSearch", "q");
  // An empty workspace is no context. The case set next is enough, although the workspace stays
  // empty.
  search.workspaceId = "";
  EXPECT_NE(verdict(search), "valid");
  search.caseId = "C";
  EXPECT_EQ(verdict(search), "valid");
  search.orderCoverage = "latest10";
  EXPECT_EQ(verdict(search), "order coverage");
  search.orderCoverage = "latest5";
  EXPECT_EQ(verdict(search), "valid");
}

TEST(ContentManifest, NamesTheFirstRuleThatIsBroken) {
  constexpr auto kIncomplete = "owner, revision, readiness or expected artifacts";
  constexpr auto kPositions = "missing or duplicate page positions";
  // Rules are checked in a fixed order and the first broken one is reported. Clearing the assets
  // also breaks the artifact count, for example, but is reported as incomplete. Positions must be
  // given for all pages without duplicates, or for none. An asset takes either a URL or inline
  // content, so both together are refused like neither, even if the inline content is empty. The
  // largest size is 20 GiB, and one byte more is refused. A hash is 64 hexadecimal digits in
  // either case.
  const struct {
    std::function<void(ContentManifest&)> change;
    std::string verdict;
  } rows[] = {
      {[](auto&) {}, "valid"},
      {[](auto& m) { m.version = 2; }, kIncomplete},
      {[](auto& m) { m.ownerId = "bob"; }, kIncomplete},
      {[](auto& m) { m.resource.revision = ""; }, kIncomplete},
      {[](auto& m) { m.resource.processingStatus = "processing"; }, kIncomplete},
      {[](auto& m) { m.resource.requiredArtifactCounts.reset(); }, kIncomplete},
      {[](auto& m) { m.resource.requiredArtifactCounts = {{"page", -1}}; }, kIncomplete},
      {[](auto& m) { m.assets.clear(); }, kIncomplete},
      {[](auto& m) { m.nextCursor = "2"; }, "pagination is incomplete"},
      {[](auto& m) { m.assets.pop_back(); }, "artifact counts do not match"},
      {[](auto& m) { m.assets[1].pageNumber = 3; }, kPositions},
      {[](auto& m) { m.assets[1].pageNumber.reset(); }, kPositions},
      {[](auto& m) {
         for (auto& asset : m.assets) asset.pageNumber.reset();
       },
       "valid"},
      {[](auto& m) { m.assets[1].id = "b"; }, "b"},
      {[](auto& m) { m.assets[1].id = ""; }, ""},
      {[](auto& m) { m.assets[1].role = ""; }, "a"},
      {[](auto& m) { m.assets[1].mimeType = "text/"; }, "a"},
      {[](auto& m) { m.assets[1].mimeType = "a/b/c"; }, "a"},
      {[](auto& m) { m.assets[1].mimeType = "text/pl\xC3\xA4in"; }, "a"},
      {[](auto& m) { m.assets[1].sizeBytes = -1; }, "a"},
      {[](auto& m) { m.assets[1].sizeBytes = 21'474'836'480; }, "valid"},
      {[](auto& m) { m.assets[1].sizeBytes = 21'474'836'481; }, "a"},
      {[](auto& m) { m.assets[1].url.reset(); }, "a"},
      {[](auto& m) { m.assets[1].inlineBase64 = ""; }, "a"},
      {[](auto& m) { m.assets[1].sha256 = times(32, "aF"); }, "valid"},
      {[](auto& m) { m.assets[1].sha256 = times(32, "aG"); }, "a"},
      {[](auto& m) { m.assets[1].httpHeaders.emplace()["If-Match"] = "\"1\""; }, "valid"},
      {[](auto& m) { m.assets[1].httpHeaders.emplace()["If-Match"] = "1\n2"; }, "disallowed HTTP headers"},
      {[](auto& m) { m.assets[1].httpHeaders.emplace()["Authorization"] = "x"; }, "disallowed HTTP headers"},
  };
  for (std::size_t i = 0; i < std::size(rows); ++i) {
    // Each row starts from a new manifest, so that no change carries over to the next.
    ContentManifest manifest = complete();
    rows[i].change(manifest);
    EXPECT_EQ(verdict(manifest), rows[i].verdict) << "row " << i;
  }
}

TEST(ContentManifest, APageOfAManifestNeedsNoAssetsYet) {
  ContentManifest manifest = complete();
  manifest.assets.clear();
  manifest.nextCursor = "2";
  manifest.resource.processingStatus = "processing";
  // Without requireReady an empty page with a cursor and an unfinished status passes, as more is
  // still to come.
  EXPECT_EQ(verdict(manifest, false), "valid");
  manifest.resource.processingStatus.reset();
  // The status may be unfinished but not absent.
  EXPECT_EQ(verdict(manifest, false), "owner, revision, readiness or expected artifacts");
}

TEST(ContentManifest, KnowsTheExactSizeOfItsSealedFiles) {
  ContentManifest manifest = complete();
  manifest.assets[0].sizeBytes = 0;
  manifest.assets[1].sizeBytes = 1'048'576;
  manifest.assets[2].sizeBytes = 1'048'577;
  // Each file adds 8 bytes, 32 for each started mebibyte and 32 for its end, so even an empty
  // asset takes 40.
  EXPECT_EQ(manifest.estimatedSealedBytes(), 40 + 1'048'648 + 1'048'681);
}
